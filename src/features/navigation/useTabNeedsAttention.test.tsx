// @vitest-environment happy-dom
import { afterEach, expect, test } from 'vitest'
import { type ObservableWorkspace, WorkspaceContext } from '@/features/sessions/useWorkspace'
import { pageText, renderRows, unmount } from '@/features/transcript/testing/renderRows'
import { useDrawerNeedsAttention, useTabNeedsAttention } from './useTabNeedsAttention'

afterEach(unmount)

function Marks() {
  const marks = { menu: useDrawerNeedsAttention(), hubs: useTabNeedsAttention()('hubs') }
  return JSON.stringify(marks)
}

test("a coordinated project that waits for the user is marked on its tab, but not on the menu button, because the drawer doesn't list it", async () => {
  const waits = { id: 'chat', projectId: 'lighthouse', waiting: 'approval' }
  for (const [sessions, menu] of [
    [[], false],
    [[waits], true],
  ] as const) {
    const value = { sessions, projects: [], tarnbots: [], waitingHubChats: [{ hubId: 'season' }] }
    const workspace = { subscribe: () => () => {}, value: () => value } as unknown as ObservableWorkspace
    await renderRows(
      <WorkspaceContext value={workspace}>
        <Marks />
      </WorkspaceContext>,
    )
    expect(JSON.parse(pageText())).toEqual({ menu, hubs: true })
  }
})
