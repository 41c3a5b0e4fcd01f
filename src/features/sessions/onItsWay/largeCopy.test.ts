/*
 * Describes a new chat in a slowly made worktree for `testInterruptions`.
 */
import { NEW_CHAT, testInterruptions } from '../testing/meetsEverything'

testInterruptions({
  'a new chat in a large copy': {
    ...NEW_CHAT,
    request: 'git.createDetachedWorktree',
    // The delay must be in place before the chat asks for its worktree.
    async send(play) {
      await play.desktop.setWorktreeDelay(60_000)
      return play.startChat({ workspaceMode: 'worktree' })
    },
    only: [
      'away for ten minutes',
      'the app ended',
      'a second window',
      'full access taken back',
      'cancelled',
      'paired again',
    ],
  },
})
