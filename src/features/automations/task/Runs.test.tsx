// @vitest-environment happy-dom
import type { AutomationRun } from '@tarn/shared/automations/task'
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { Runs } from './Runs'

// Renders the run list in a simulated DOM and checks when the link that marks everything as read
// appears. React expects the global flag below before act is used.
vi.mock('expo-router/react-navigation', () => ({ HeaderHeightContext: {} }))
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

test('a new result that is older than the runs in sight can be marked as read', async () => {
  const host = document.createElement('div')
  const root = createRoot(host)
  // Renders 25 runs, of which just the one at the given index is unread.
  const offered = async (unread: number) => {
    const runs = Array.from({ length: 25 }, (_, index) => {
      const result = { unread: index === unread }
      return { id: String(index), status: 'succeeded', trigger: { type: 'daily' }, result } as AutomationRun
    })
    await act(async () =>
      root.render(<Runs runs={runs} onReadAll={vi.fn()} onPress={vi.fn()} onLongPress={vi.fn()} />),
    )
    return host.textContent.includes('Mark all as read')
  }
  // Twenty runs are shown: index 3 can be tapped, index 22 cannot.
  expect([await offered(3), await offered(22)]).toEqual([false, true])
  await act(async () => root.unmount())
})
