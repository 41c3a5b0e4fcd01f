// What the tools of a chat ask of the computer: a recap of what was said, and a link with which a guest follows it.
import type { Computer } from '../adapter/computer'
import type { FeatureModule } from '../adapter/featureModule'
import { isGuestShare } from '../live/guestShares'
import type { GuestShare } from '../live/records'
import { firstText, isRecord, listOf, recordOf, textOf } from '../tools/payload'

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
    async 'chat.recap'(computer: Computer, { threadId, cwd, material }: RecapRequest) {
      const reply = await computer.link.request('server.generateThreadRecap', {
        cwd: textOf(cwd) ?? (await folderOf(computer, textOf(threadId))),
        newMaterial: material.slice(-MATERIAL_LENGTH),
      })
      const { recap } = recordOf(reply)
      return { recap: typeof recap === 'string' ? recap : '' }
    },

    async 'chat.guestShare'(computer: Computer, { threadId: asked }: SharedThread) {
      computer.live.watchGuestShares()
      const threadId = await computer.threadIdFor(asked)
      return { threadId, share: computer.live.guestShare(threadId) }
    },

    async 'guestShare.create'(computer: Computer, { threadId: asked }: SharedThread): Promise<unknown> {
      computer.live.watchGuestShares()
      const threadId = await computer.threadIdFor(asked)
      const reply = await computer.link.request('guestShare.create', { threadId })
      const { share, inviteUrl } = recordOf(reply)
      if (isGuestShare(share))
        computer.live.setGuestShare(threadId, { ...share, inviteUrl: inviteUrl || share.inviteUrl })
      return reply
    },

    async 'guestShare.close'(computer: Computer, { threadId: asked }: SharedThread): Promise<unknown> {
      const threadId = await computer.threadIdFor(asked)
      const reply = await computer.link.request('guestShare.close', { threadId })
      computer.live.setGuestShare(threadId, null)
      return reply
    },

    async 'guestShare.resolveMessage'(
      computer: Computer,
      {
        threadId: asked,
        guestMessageId,
        decision,
      }: SharedThread & { guestMessageId: string; decision: 'send' | 'dismiss' },
    ): Promise<unknown> {
      const threadId = await computer.threadIdFor(asked)
      // Whatever is not plainly "send" must not speak in the user's name.
      const sends = decision === 'send'
      const reply = await computer.link.request('guestShare.resolveMessage', {
        threadId,
        guestMessageId,
        decision: sends ? 'send' : 'dismiss',
      })
      // The share as it is by now: the guest may have written more while this was on its way.
      const share = computer.live.guestShare(threadId)
      if (share)
        computer.live.setGuestShare(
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
async function folderOf(computer: Computer, conversationId?: string): Promise<string> {
  const { threads, projects } = computer.live
  const thread = conversationId ? threads.get(await computer.threadIdFor(conversationId)) : undefined
  const project = thread ? projects.get(thread.projectId) : undefined
  const paths = await computer.workspacePaths().catch(() => null)
  return (
    firstText(thread?.worktreePath, project?.workspaceRoot, paths?.chatWorkspaceRoot, paths?.homeDir) ?? '.'
  )
}
