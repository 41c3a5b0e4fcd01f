import { meetsEverything, NEW_CHAT } from '../testing/meetsEverything'

meetsEverything({
  'a new chat in a large copy': {
    ...NEW_CHAT,
    request: 'git.createDetachedWorktree',
    async send(play) {
      await play.desktop.copySlowly(60_000)
      return play.begin({ workspaceMode: 'worktree' })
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
