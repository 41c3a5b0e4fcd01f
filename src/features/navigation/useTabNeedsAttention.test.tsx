// @vitest-environment happy-dom
import { afterEach, expect, test } from 'vitest'
import { setProjectNotificationMode } from '@/features/projects/preferencesByProject'
import { type ObservableWorkspace, WorkspaceContext } from '@/features/sessions/useWorkspace'
import { pageText, renderRows, unmount } from '@/features/transcript/testing/renderRows'
import { useDrawerNeedsAttention, useTabNeedsAttention } from './useTabNeedsAttention'

// The notification mode is stored outside the component, so unmounting does not undo the muting
// done by a test.
afterEach(() => {
  unmount()
  setProjectNotificationMode('season', 'all')
})

/**
 * Hooks need a component to run in, so this one prints both results as JSON, which marksWith reads
 * back from the page.
 */
function Marks() {
  const marks = { menu: useDrawerNeedsAttention(), hubs: useTabNeedsAttention()('hubs') }
  return JSON.stringify(marks)
}

async function marksWith(sessions: readonly object[]) {
  // The season hub is waiting in every case. No project is listed, so a waiting chat counts for
  // the home tab but not for the computer tab.
  const value = { sessions, projects: [], tarnbots: [], waitingHubChats: [{ hubId: 'season' }] }
  const workspace = { subscribe: () => () => {}, value: () => value } as unknown as ObservableWorkspace
  await renderRows(
    <WorkspaceContext value={workspace}>
      <Marks />
    </WorkspaceContext>,
  )
  return JSON.parse(pageText())
}

const waitingChat = { id: 'chat', projectId: 'lighthouse', waiting: 'approval' }

test("a coordinated project that waits for the user is marked on its tab, but not on the menu button, because the drawer doesn't list it", async () => {
  expect(await marksWith([])).toEqual({ menu: false, hubs: true })
  expect(await marksWith([waitingChat])).toEqual({ menu: true, hubs: true })
})

test('nothing is marked if the chat of a worker waits whose coordinated project is muted', async () => {
  setProjectNotificationMode('season', 'muted')
  // The chat belongs to the lighthouse project, which is not muted. Muting its hub, season, is
  // enough to silence both the chat and the hub's own mark.
  expect(await marksWith([{ ...waitingChat, hubId: 'season' }])).toEqual({ menu: false, hubs: false })
})
