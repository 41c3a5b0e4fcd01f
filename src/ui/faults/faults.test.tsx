// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { List } from '../lists/List'
import { ErrorBoundary } from './ErrorBoundary'

;(globalThis as { IS_REACT_ACT_ENVIRONMENT?: boolean }).IS_REACT_ACT_ENVIRONMENT = true

const host = document.createElement('div')
let root: ReturnType<typeof createRoot>
const caughtErrors: unknown[] = []

// React hands errors caught by a boundary to `onCaughtError` instead of logging them to the
// console. The array is shared by the tests, so it is emptied before each one.
beforeEach(() => {
  caughtErrors.length = 0
  root = createRoot(host, { onCaughtError: error => caughtErrors.push(error) })
})
afterEach(() => act(() => root.unmount()))

/**
 * The click reaches React although `host` isn't in the document, because the root listens on
 * `host` itself. Without a matching label, nothing is clicked and nothing throws.
 */
const press = (name: string) => act(() => host.querySelector<HTMLElement>(`[aria-label="${name}"]`)?.click())

/**
 * Throws while rendering if `text` is a number, because numbers have no `trim`.
 */
const Word = ({ text }: { text: string }) => <b>{text.trim()}</b>

/**
 * The cast hides the null from the type checker, so that reading `item.name` throws for the second
 * row.
 */
const NAMES = [{ name: 'Anna' }, null, { name: 'Bert' }] as { name: string }[]

test('an invalid record only replaces its own row, which can be rendered again on request', async () => {
  let isFixed = false
  await act(() =>
    root.render(
      <List
        data={NAMES}
        keyExtractor={(_, index) => String(index)}
        renderItem={({ item }) => <b>{isFixed ? (item ?? { name: 'Carl' }).name : item.name}</b>}
      />,
    ),
  )
  expect(host.textContent).toBe('AnnaCouldn’t display this.Try againBert')
  expect(caughtErrors.length).toBeGreaterThan(0)
  // Changing this variable renders nothing by itself. The retry runs the row again, and null then
  // becomes "Carl".
  isFixed = true
  await press('Try again')
  expect(host.textContent).toBe('AnnaCarlBert')
})

test('new content after an error is rendered automatically', async () => {
  const say = (text: unknown) =>
    act(() =>
      root.render(
        <ErrorBoundary fallback={() => 'odd'}>
          <Word text={text as string} />
        </ErrorBoundary>,
      ),
    )
  await say(7)
  expect(host.textContent).toBe('odd')
  // 8 is a new child, so the boundary resets and renders `Word` again, which throws once more.
  await say(8)
  expect(host.textContent).toBe('odd')
  await say('right')
  expect(host.textContent).toBe('right')
})
