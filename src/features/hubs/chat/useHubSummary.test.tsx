// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { pageText, renderRows, unmount } from '@/features/transcript/testing/renderRows'
import type { HubOverview } from '@/tarn/methods/projectHubMethods'
import { useHubSummary } from './useHubSummary'

/**
 * `vi.mock` factories run before the other code here, so the object they return must be hoisted
 * too. The hook reads this same object in each render, so setting `list.error` later takes effect
 * in the next one.
 */
const { list } = vi.hoisted(() => ({
  list: {
    hubs: [{ id: 'hub', name: 'Old', coordinatorThreadId: 'chat' }],
    error: null as string | null,
    refresh: vi.fn(async () => {}),
  },
}))
vi.mock('../list/useHubs', () => ({ useHubs: () => list }))
// Nothing is stored, so the name can come only from the overview ('New') or the list ('Old').
vi.mock('@/features/connection/connectionDependencies', () => ({
  computerStores: { of: () => ({ read: () => null, write: () => {} }) },
}))

function HubName({ overview }: { overview: HubOverview }) {
  return useHubSummary('hub', { overview, error: null, isDeleted: false })?.name
}

test('an outdated list of hubs is reloaded after each change of the hub, and is ignored if that fails', async () => {
  const show = (overview: object) =>
    renderRows(
      <HubName overview={{ coordinatorThreadId: 'chat', name: 'New', ...overview } as HubOverview} />,
    )
  await show({})
  expect(list.refresh).toHaveBeenCalledTimes(1)
  list.error = 'Timed out'
  // `needsYou` isn't part of the summary, but a new overview object yields a new summary object,
  // which runs the reload effect again.
  await show({ needsYou: true })
  expect(list.refresh).toHaveBeenCalledTimes(2)
  expect(pageText()).toBe('New')
  unmount()
})
