// What the tools of a chat ask of the computer: a recap of what was said, and a link with which a guest follows it.

import type { Computer } from '../adapter/computer'
import { expectUnchanged } from '../adapter/expectUnchanged'
import type { FeatureModule } from '../adapter/featureModule'
import { waitForStops } from '../adapter/pendingStops'
import { withTimeout } from '../clock'
import { done, doneIf, type EmptyResponse } from '../link/checkedLink'
import { unreachableError } from '../link/failures'
import type { GuestShare } from '../live/records'
import { guestShareShape } from '../live/shapes'
import { nullable, optional, or, record, text } from '../shapes/shapes'
import { asText, firstNonBlankText } from '../tools/payloadValues'

/** The end of a chat says more about it than its beginning. */
const MAX_MATERIAL_CHARS = 16_000

interface RecapRequest {
  threadId?: string
  /** The folder that the chat works in; found out when it is blank. */
  cwd?: string
  /** What was said, as one text. */
  material: string
}

const recapResponse = record({ recap: or(text, '') })
const shareResponse = record({ share: optional(guestShareShape), inviteUrl: nullable(text) })

interface ThreadParams {
  threadId: string
}

export const chatToolsModule = {
  methods: {
    async 'chat.recap'(computer: Computer, { threadId, cwd, material }: RecapRequest) {
      const payload = {
        cwd: asText(cwd) ?? (await recapFolder(computer, asText(threadId))),
        newMaterial: material.slice(-MAX_MATERIAL_CHARS),
      }
      return computer.query('server.generateThreadRecap', payload, recapResponse)
    },

    'chat.guestShare': async (computer: Computer, { threadId }: ThreadParams) => ({
      threadId,
      share: await fetchShare(computer, threadId),
    }),

    /** `seen`: the id of the share whose place it takes, null for none. */
    async 'guestShare.create'(
      computer: Computer,
      { threadId, seen }: ThreadParams & { seen: string | null },
    ): Promise<EmptyResponse> {
      const checkOutcome = async () => {
        const share = await fetchShare(computer, threadId)
        return share && { share }
      }
      return computer.live.guestShares.sendChange(
        () =>
          computer.sendIfUnchanged(
            'guestShare.create',
            { threadId },
            shareResponse,
            checkOutcome,
            async deadline => {
              const { clock } = computer.phone
              const currentShare = withTimeout(
                clock,
                deadline.sendWithinMs,
                fetchShare(computer, threadId),
                unreachableError,
              )
              expectUnchanged(seen, (await currentShare)?.id ?? null)
            },
          ),
        ({ share, inviteUrl }) => ({
          type: 'upsert',
          ...(share && { share: { ...share, inviteUrl: inviteUrl || share.inviteUrl } }),
        }),
      )
    },

    async 'guestShare.close'(computer: Computer, { threadId }: ThreadParams): Promise<EmptyResponse> {
      const checkOutcome = async () => doneIf((await fetchShare(computer, threadId)) === null)
      return computer.live.guestShares.sendChange(
        () => computer.sendOnce('guestShare.close', { threadId }, done, checkOutcome),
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
      }: ThreadParams & { guestMessageId: string; decision: 'send' | 'dismiss'; seen?: string },
    ): Promise<EmptyResponse> {
      // Whatever is not plainly "send" must not speak in the user's name.
      const shouldSend = decision === 'send'
      const payload = { threadId, guestMessageId, decision: shouldSend ? 'send' : 'dismiss' }
      const fetchMessage = async () =>
        (await fetchShare(computer, threadId))?.messages?.find(({ id }) => id === guestMessageId)
      if (shouldSend) await waitForStops(computer)
      if (shouldSend && seen !== undefined) expectUnchanged(seen, (await fetchMessage())?.text)
      await computer.sendOnce('guestShare.resolveMessage', payload, done, async () =>
        doneIf((await fetchMessage())?.status === messageStatusAfter(shouldSend)),
      )
      // The share as it is by now: the guest may have written more while this was on its way.
      const { guestShares } = computer.live
      const share = guestShares.snapshot().state.get(threadId)
      const updatedShare = share && withMessageStatus(share, guestMessageId, messageStatusAfter(shouldSend))
      return guestShares.sendChange(
        async () => ({}),
        () => ({ type: 'upsert', ...(updatedShare && { share: updatedShare }) }),
      )
    },
  },
} satisfies FeatureModule

/** As the computer tells it now, not as it was told last. */
async function fetchShare({ live }: Computer, threadId: string): Promise<GuestShare | null> {
  return (await live.guestShares.fetchState()).get(threadId) ?? null
}

const messageStatusAfter = (shouldSend: boolean) => (shouldSend ? 'sent' : 'dismissed')

function withMessageStatus(share: GuestShare, messageId: string, status: string): GuestShare {
  const messages = share.messages?.map(message =>
    message.id === messageId ? { ...message, status } : message,
  )
  return { ...share, messages }
}

/** Where a chat works, or at least where chats do: the recap is made of what was said, and only runs there. */
async function recapFolder(computer: Computer, threadId = ''): Promise<string> {
  const { threads, projects } = computer.live
  const thread = threads.get(threadId)
  const project = thread ? projects.get(thread.projectId) : undefined
  const paths = await computer.workspacePaths().catch(() => null)
  return (
    firstNonBlankText(
      thread?.worktreePath,
      project?.workspaceRoot,
      paths?.chatWorkspaceRoot,
      paths?.homeDir,
    ) ?? '.'
  )
}
