// What the tools of a chat ask of the computer: a recap of what was said, and a link with which a guest follows it.
import { expectAsSeen } from '../adapter/asSeen'
import type { Computer } from '../adapter/computer'
import type { FeatureModule } from '../adapter/featureModule'
import { afterStops } from '../adapter/stops'
import { inTime } from '../clock'
import { type Done, done, doneIf } from '../link/ask'
import { unreachable } from '../link/failures'
import type { GuestShare } from '../live/records'
import { guestShare } from '../live/shapes'
import { nullable, optional, or, record, text } from '../shapes/shapes'
import { firstText, textOf } from '../tools/payload'

/** The end of a chat says more about it than its beginning. */
const MATERIAL_LENGTH = 16_000

interface RecapRequest {
  threadId?: string
  /** The folder that the chat works in; found out when it is blank. */
  cwd?: string
  /** What was said, as one text. */
  material: string
}

const madeRecap = record({ recap: or(text, '') })
const madeShare = record({ share: optional(guestShare), inviteUrl: nullable(text) })

interface SharedThread {
  threadId: string
}

export const chatToolsModule = {
  methods: {
    async 'chat.recap'(computer: Computer, { threadId, cwd, material }: RecapRequest) {
      const question = {
        cwd: textOf(cwd) ?? (await folderOf(computer, textOf(threadId))),
        newMaterial: material.slice(-MATERIAL_LENGTH),
      }
      return computer.ask('server.generateThreadRecap', question, madeRecap)
    },

    'chat.guestShare': async (computer: Computer, { threadId }: SharedThread) => ({
      threadId,
      share: await shareNow(computer, threadId),
    }),

    /** `seen`: the id of the share whose place it takes, null for none. */
    async 'guestShare.create'(
      computer: Computer,
      { threadId, seen }: SharedThread & { seen: string | null },
    ): Promise<Done> {
      const look = async () => {
        const share = await shareNow(computer, threadId)
        return share && { share }
      }
      return computer.live.guestShares.change(
        () =>
          computer.replace('guestShare.create', { threadId }, madeShare, look, async now => {
            const { clock } = computer.phone
            const reading = inTime(clock, now.leavesWithinMs, shareNow(computer, threadId), unreachable)
            expectAsSeen(seen, (await reading)?.id ?? null)
          }),
        ({ share, inviteUrl }) => ({
          type: 'upsert',
          ...(share && { share: { ...share, inviteUrl: inviteUrl || share.inviteUrl } }),
        }),
      )
    },

    async 'guestShare.close'(computer: Computer, { threadId }: SharedThread): Promise<Done> {
      const look = async () => doneIf((await shareNow(computer, threadId)) === null)
      return computer.live.guestShares.change(
        () => computer.set('guestShare.close', { threadId }, done, look),
        () => ({ type: 'remove', threadId }),
      )
    },

    async 'guestShare.resolveMessage'(
      computer: Computer,
      {
        threadId,
        guestMessageId,
        decision,
        seen,
      }: SharedThread & { guestMessageId: string; decision: 'send' | 'dismiss'; seen?: string },
    ): Promise<Done> {
      // Whatever is not plainly "send" must not speak in the user's name.
      const sends = decision === 'send'
      const wanted = { threadId, guestMessageId, decision: sends ? 'send' : 'dismiss' }
      const messageNow = async () =>
        (await shareNow(computer, threadId))?.messages?.find(({ id }) => id === guestMessageId)
      if (sends) await afterStops(computer)
      if (sends && seen !== undefined) expectAsSeen(seen, (await messageNow())?.text)
      await computer.set('guestShare.resolveMessage', wanted, done, async () =>
        doneIf((await messageNow())?.status === statusAfter(sends)),
      )
      // The share as it is by now: the guest may have written more while this was on its way.
      const { guestShares } = computer.live
      const share = guestShares.snapshot().state.get(threadId)
      const decided = share && withDecision(share, guestMessageId, statusAfter(sends))
      return guestShares.change(
        async () => ({}),
        () => ({ type: 'upsert', ...(decided && { share: decided }) }),
      )
    },
  },
} satisfies FeatureModule

/** As the computer tells it now, not as it was told last. */
async function shareNow({ live }: Computer, threadId: string): Promise<GuestShare | null> {
  return (await live.guestShares.read()).get(threadId) ?? null
}

const statusAfter = (sends: boolean) => (sends ? 'sent' : 'dismissed')

function withDecision(share: GuestShare, messageId: string, status: string): GuestShare {
  const messages = share.messages?.map(message =>
    message.id === messageId ? { ...message, status } : message,
  )
  return { ...share, messages }
}

/** Where a chat works, or at least where chats do: the recap is made of what was said, and only runs there. */
async function folderOf(computer: Computer, threadId = ''): Promise<string> {
  const { threads, projects } = computer.live
  const thread = threads.get(threadId)
  const project = thread ? projects.get(thread.projectId) : undefined
  const paths = await computer.workspacePaths().catch(() => null)
  return (
    firstText(thread?.worktreePath, project?.workspaceRoot, paths?.chatWorkspaceRoot, paths?.homeDir) ?? '.'
  )
}
