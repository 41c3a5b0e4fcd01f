// Methods for the tools of a chat: a recap of its messages, and a link that lets a guest follow the chat.

import { t } from '@/i18n'
import type { ComputerClient } from '../adapter/computerClient'
import type { FeatureModule } from '../adapter/computerFeatureModule'
import { expectUnchanged } from '../adapter/expectUnchanged'
import { waitForStops } from '../adapter/pendingStops'
import { withTimeout } from '../clock'
import { RequestOutcomeUnknownError, unreachableError } from '../link/requestErrors'
import { done, doneIf, type EmptyResponse } from '../link/validatedRequests'
import type { GuestShare } from '../live/projectAndThreadRecords'
import { guestShareShape } from '../live/projectAndThreadShapes'
import { nullable, optional, or, record, text } from '../shapes/shapes'
import { asText, firstNonBlankText } from '../tools/payloadValues'

/** Only the last part of a longer chat is used, because it says more about the chat than the beginning. */
const MAX_MATERIAL_CHARS = 16_000

interface RecapRequest {
  threadId?: string
  /** The folder in which the chat works. If blank, it is looked up. */
  cwd?: string
  /** The messages of the chat, joined into one text. */
  material: string
}

const recapResponse = record({ recap: or(text, '') })
const shareResponse = record({ share: optional(guestShareShape), inviteUrl: nullable(text) })

interface ThreadParams {
  threadId: string
}

export const chatToolsModule = {
  methods: {
    async 'chat.recap'(computer: ComputerClient, { threadId, cwd, material }: RecapRequest) {
      const payload = {
        cwd: asText(cwd) ?? (await recapFolder(computer, asText(threadId))),
        newMaterial: material.slice(-MAX_MATERIAL_CHARS),
      }
      return computer.query('server.generateThreadRecap', payload, recapResponse)
    },

    'chat.guestShare': async (computer: ComputerClient, { threadId }: ThreadParams) => ({
      threadId,
      share: await fetchShare(computer, threadId),
    }),

    /** `seen` is the id of the existing share that the new one replaces, or null if there is none. */
    async 'guestShare.create'(
      computer: ComputerClient,
      { threadId, seen: seenShareId }: ThreadParams & { seen: string | null },
    ): Promise<EmptyResponse> {
      const checkOutcome = async () => {
        const share = await fetchShare(computer, threadId)
        return share && { share }
      }
      const { share, inviteUrl } = await computer.live.guestShares.sendChange(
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
              expectUnchanged(seenShareId, (await currentShare)?.id ?? null)
            },
          ),
        ({ share, inviteUrl }) => ({
          type: 'upsert',
          ...(share && { share: { ...share, inviteUrl: inviteUrl || share.inviteUrl } }),
        }),
      )
      // Only the response contains the link. If the response was lost, the link can't be requested again.
      if (share && !inviteUrl && !share.inviteUrl)
        throw new RequestOutcomeUnknownError(
          t('The link was created, but didn’t reach your phone. Stop sharing, then create a new link.'),
        )
      return {}
    },

    async 'guestShare.close'(computer: ComputerClient, { threadId }: ThreadParams): Promise<EmptyResponse> {
      const checkOutcome = async () => doneIf((await fetchShare(computer, threadId)) === null)
      return computer.live.guestShares.sendChange(
        () => computer.sendOnce('guestShare.close', { threadId }, done, checkOutcome),
        () => ({ type: 'remove', threadId }),
      )
    },

    async 'guestShare.resolveMessage'(
      computer: ComputerClient,
      {
        threadId,
        guestMessageId,
        decision,
        seen: seenText,
      }: ThreadParams & { guestMessageId: string; decision: 'send' | 'dismiss'; seen?: string },
    ): Promise<EmptyResponse> {
      // Only an explicit "send" may post the guest's message in the user's name.
      const shouldSend = decision === 'send'
      const payload = { threadId, guestMessageId, decision: shouldSend ? 'send' : 'dismiss' }
      const fetchMessage = async () =>
        (await fetchShare(computer, threadId))?.messages?.find(({ id }) => id === guestMessageId)
      const options = shouldSend ? { isWanted: await waitForStops(computer) } : {}
      if (shouldSend && seenText !== undefined) expectUnchanged(seenText, (await fetchMessage())?.text)
      const checkOutcome = async () =>
        doneIf((await fetchMessage())?.status === messageStatusAfter(shouldSend))
      await computer.sendOnce('guestShare.resolveMessage', payload, done, checkOutcome, options)
      // Start from the current share, because the guest may have written more since the request was sent.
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

/** Reads the share from the computer, because the cached one may be outdated. */
async function fetchShare({ live }: ComputerClient, threadId: string): Promise<GuestShare | null> {
  return (await live.guestShares.fetchState()).get(threadId) ?? null
}

const messageStatusAfter = (shouldSend: boolean) => (shouldSend ? 'sent' : 'dismissed')

function withMessageStatus(share: GuestShare, messageId: string, status: string): GuestShare {
  const messages = share.messages?.map(message =>
    message.id === messageId ? { ...message, status } : message,
  )
  return { ...share, messages }
}

/**
 * Returns a folder in which the computer can create the recap. Any folder will do, because the recap is made only from
 * the given text.
 */
async function recapFolder(computer: ComputerClient, threadId = ''): Promise<string> {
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
