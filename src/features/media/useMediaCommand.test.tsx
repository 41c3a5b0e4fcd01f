// @vitest-environment happy-dom
import { act, useEffect } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { ConnectionContext, type ConnectionValue } from '@/features/connection/useConnection'
import { useFileText } from './useMediaCommand'

// Counts the requests that `useFileText` sends for an open file, with and without polling. A small
// component calls the hook under a fake connection, and fake timers replace the waiting. React
// expects this global flag wherever `act` is used.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
vi.mock('expo-router', () => ({
  useFocusEffect: (effect: () => () => void) => useEffect(effect, [effect]),
  useIsFocused: () => true,
}))

function OpenFile({ canChange }: { canChange: boolean }) {
  // The id differs per case, so that nothing cached for one case can answer the other.
  const params = { ref: { attachmentId: `model ${canChange}` }, name: 'chair.glb' }
  const { data } = useFileText('project.file', params, ({ text }) => text, canChange)
  return data && 'loaded'
}

test.each([
  [true, 'again every 10 seconds, because it may change'],
  [false, 'once'],
])('an open file with canChange = %s is loaded %s', async canChange => {
  vi.useFakeTimers()
  const command = vi.fn(async () => ({ text: '' }))
  const connection = { deviceKey: 'phone', connected: true, command } as unknown as ConnectionValue
  const source = { value: () => connection, subscribe: () => () => {} }
  const host = document.createElement('div')
  const root = createRoot(host)
  await act(async () =>
    root.render(
      <ConnectionContext value={source}>
        <OpenFile canChange={canChange} />
      </ConnectionContext>,
    ),
  )
  expect(host.textContent).toBe('loaded')
  await act(() => vi.advanceTimersByTimeAsync(35_000))
  // Requests at 0, 10, 20 and 30 seconds make 4. The prefetch during the first render and the
  // first load share one request, otherwise there would be 5.
  expect(command).toHaveBeenCalledTimes(canChange ? 4 : 1)
  await act(async () => root.unmount())
  vi.useRealTimers()
})
