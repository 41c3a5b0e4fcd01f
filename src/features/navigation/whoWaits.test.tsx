// @vitest-environment happy-dom
import { afterEach, expect, test } from 'vitest'
import { type Workspace, WorkspaceContext } from '@/features/sessions/useWorkspace'
import { leave, read, text } from '@/features/transcript/testing/reader'
import { useAnyoneNeedsYou, useNeedsYou } from './whoWaits'

afterEach(leave)

/**
 * Prints what the two hooks return as JSON, so the test can read it from the rendered text.
 */
function Marks() {
  const marks = { menu: useAnyoneNeedsYou(), hubs: useNeedsYou()('hubs') }
  return JSON.stringify(marks)
}

test('a coordinated project that waits has its mark on the tab, not on the menu, whose drawer has no row of it', async () => {
  const waits = { id: 'chat', projectId: 'lighthouse', waiting: 'approval' }
  // The hub waits in both rounds and only the chat list changes, so a difference in the menu mark
  // can only come from the chat.
  for (const [sessions, menu] of [
    [[], false],
    [[waits], true],
  ] as const) {
    const value = { sessions, projects: [], tarnbots: [], hubWishes: [{ hubId: 'season' }] }
    // The value never changes after rendering, so subscribing does nothing; each round passes in a
    // new workspace instead.
    const workspace = { subscribe: () => () => {}, value: () => value } as unknown as Workspace
    await read(
      <WorkspaceContext value={workspace}>
        <Marks />
      </WorkspaceContext>,
    )
    expect(JSON.parse(text())).toEqual({ menu, hubs: true })
  }
})
