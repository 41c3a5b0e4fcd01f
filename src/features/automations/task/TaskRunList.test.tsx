// @vitest-environment happy-dom
import type { AutomationRun } from '@tarn/shared/automations/task'
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { TaskRunList } from './TaskRunList'

// Renders the run list into a detached element and reads its text to see whether the button for
// marking all runs as read is offered. Both cases use 25 runs with a single unread one, and differ
// in its position.
vi.mock('expo-router/react-navigation', () => ({ HeaderHeightContext: {} }))
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

test('an unread run that is too old to be listed can be marked as read', async () => {
  const host = document.createElement('div')
  const root = createRoot(host)
  const offersMarkAllRead = async (unread: number) => {
    const runs = Array.from({ length: 25 }, (_, index) => {
      const result = { unread: index === unread }
      return { id: String(index), status: 'succeeded', trigger: { type: 'daily' }, result } as AutomationRun
    })
    await act(async () =>
      root.render(
        <TaskRunList runs={runs} onMarkAllRead={vi.fn()} onPress={vi.fn()} onLongPress={vi.fn()} />,
      ),
    )
    return host.textContent.includes('Mark all as read')
  }
  // Position 3 is among the first 20, so its row can be tapped and no button is needed. Position
  // 22 has no row, so the button must appear.
  expect([await offersMarkAllRead(3), await offersMarkAllRead(22)]).toEqual([false, true])
  await act(async () => root.unmount())
})
