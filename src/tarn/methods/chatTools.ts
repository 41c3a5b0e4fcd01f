// What the tools of a chat ask of the computer: a recap of what was said, and a link with which a guest follows it.
import type { TarnAdapter } from '../adapter/tarnAdapter'
import { isGuestShare } from '../live/guestShares'
import type { GuestShare } from '../live/records'
import { firstText, isRecord, listOf, recordOf, textOf } from '../tools/payload'
import type { FeatureModule } from './featureModule'

/** The end of a chat says more about it than its beginning. */
const MATERIAL_LENGTH = 16_000

interface RecapRequest {
  threadId?: string
  /** The folder that the chat works in; found out when it is blank. */
  cwd?: string
  /** What was said, as one text. */
  material: string
}

interface SharedThread {
  threadId: string
}

export const chatToolsModule = {
  methods: {
    async 'chat.recap'(adapter: TarnAdapter, { threadId, cwd, material }: RecapRequest) {
      const reply = await adapter.link.request('server.generateThreadRecap', {
        cwd: textOf(cwd) ?? (await folderOf(adapter, textOf(threadId))),
        newMaterial: material.slice(-MATERIAL_LENGTH),
      })
      const { recap } = recordOf(reply)
      return { recap: typeof recap === 'string' ? recap : '' }
    },

    async 'chat.guestShare'(adapter: TarnAdapter, { threadId: asked }: SharedThread) {
      adapter.live.watchGuestShares()
      const threadId = await adapter.threadIdFor(asked)
      return { threadId, share: adapter.live.guestShare(threadId) }
    },

    async 'guestShare.create'(adapter: TarnAdapter, { threadId: asked }: SharedThread): Promise<unknown> {
      adapter.live.watchGuestShares()
      const threadId = await adapter.threadIdFor(asked)
      const reply = await adapter.link.request('guestShare.create', { threadId })
      const { share, inviteUrl } = recordOf(reply)
      if (isGuestShare(share))
        adapter.live.setGuestShare(threadId, { ...share, inviteUrl: inviteUrl || share.inviteUrl })
      return reply
    },

    async 'guestShare.close'(adapter: TarnAdapter, { threadId: asked }: SharedThread): Promise<unknown> {
      const threadId = await adapter.threadIdFor(asked)
      const reply = await adapter.link.request('guestShare.close', { threadId })
      adapter.live.setGuestShare(threadId, null)
      return reply
    },

    async 'guestShare.resolveMessage'(
      adapter: TarnAdapter,
      {
        threadId: asked,
        guestMessageId,
        decision,
      }: SharedThread & { guestMessageId: string; decision: 'send' | 'dismiss' },
    ): Promise<unknown> {
      const threadId = await adapter.threadIdFor(asked)
      // Whatever is not plainly "send" must not speak in the user's name.
      const sends = decision === 'send'
      const reply = await adapter.link.request('guestShare.resolveMessage', {
        threadId,
        guestMessageId,
        decision: sends ? 'send' : 'dismiss',
      })
      // The share as it is by now: the guest may have written more while this was on its way.
      const share = adapter.live.guestShare(threadId)
      if (share)
        adapter.live.setGuestShare(
          threadId,
          withDecision(share, guestMessageId, sends ? 'sent' : 'dismissed'),
        )
      return reply
    },
  },
} satisfies FeatureModule

function withDecision(share: GuestShare, messageId: string, status: string): GuestShare {
  const messages = listOf(share.messages).map(message =>
    isRecord(message) && message.id === messageId ? { ...message, status } : message,
  )
  return { ...share, messages }
}

/** Where a chat works, or at least where chats do. */
async function folderOf(adapter: TarnAdapter, conversationId?: string): Promise<string> {
  const { threads, projects } = adapter.live
  const thread = conversationId ? threads.get(await adapter.threadIdFor(conversationId)) : undefined
  const project = thread ? projects.get(thread.projectId) : undefined
  const paths = await adapter.workspacePaths().catch(() => null)
  return (
    firstText(thread?.worktreePath, project?.workspaceRoot, paths?.chatWorkspaceRoot, paths?.homeDir) ?? '.'
  )
}
