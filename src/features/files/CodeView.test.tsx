// @vitest-environment happy-dom
import { act, createContext } from 'react'
import { createRoot } from 'react-dom/client'
import { SafeAreaInsetsContext } from 'react-native-safe-area-context'
import { expect, test, vi } from 'vitest'
import type { CodeRun } from '@/features/code/codeHighlight'
import { type CodeRow, CodeView } from './CodeView'

// React expects this flag before `act` is used; without it, React warns that the environment
// doesn't support `act`.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
// No navigator surrounds the view here, so the header height comes from this default of 0.
vi.mock('expo-router/react-navigation', () => ({ HeaderHeightContext: createContext(0) }))

async function renderCode(rows: readonly CodeRow[]) {
  const host = document.createElement('div')
  const root = createRoot(host)
  // Renders into the same root with the same `rows` array, so between two calls only `runs`
  // differs.
  const color = (runs: readonly (readonly CodeRun[] | undefined)[]) =>
    act(async () =>
      root.render(
        <SafeAreaInsetsContext value={{ top: 0, right: 0, bottom: 0, left: 0 }}>
          <CodeView rows={rows} runs={runs} wrap resetKey="lamp.ts" />
        </SafeAreaInsetsContext>,
      ),
    )
  await color([])
  return { host, color, unmount: () => act(async () => root.unmount()) }
}

test('redraws only the lines whose colors have arrived', async () => {
  let textReads = 0
  const rows = Array.from({ length: 5000 }, (_, index) => ({
    number: index + 1,
    // A getter, so that each read of a line's text is counted, wherever in the view it happens.
    get text() {
      textReads++
      return `lamp ${index}`
    },
  }))
  const { host, color, unmount } = await renderCode(rows)
  // The first render has read the texts to estimate the wrapped heights. Only reads caused by the
  // colors should count.
  textReads = 0
  await color([
    [
      { text: 'lamp', color: 2 },
      { text: ' 0', color: 0 },
    ],
  ])
  expect([...host.querySelectorAll('*')].filter(({ innerHTML }) => innerHTML === 'lamp')).toHaveLength(1)
  // Row 0 gets new runs and reads its text again. The other 4999 keep equal props, so `memo` skips
  // them, and the height estimates depend on `rows`, not on `runs`.
  expect(textReads).toBeLessThan(10)
  await unmount()
})

test("doesn't show the carriage return at the end of a line", async () => {
  const { host, color, unmount } = await renderCode([
    { number: 1, text: 'lamp\r' },
    { number: 2, text: '\r' },
  ])
  expect(host.textContent).not.toContain('\r')
  // Colored lines take another path: the return is cut from the last run. The second line is empty
  // without it and becomes a space before its runs are looked at.
  await color([[{ text: 'lamp\r', color: 2 }], [{ text: '\r', color: 0 }]])
  expect(host.textContent).toContain('lamp')
  expect(host.textContent).not.toContain('\r')
  await unmount()
})
