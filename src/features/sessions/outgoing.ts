// What the user writes on this phone: drafts, files, and messages on their way. Screens read it through the hooks
// here and change it through the operations of `outgoing`.
import { createContext, useEffect, useMemo, useState, useSyncExternalStore } from 'react'
import { turnCache } from '@/features/connection/phoneServices'
import { useComputerId } from '@/features/connection/useConnection'
import { t } from '@/i18n'
import { appFileStorage } from '@/platform/appFileStorage'
import { randomUuid } from '@/platform/random'
import { setConfirmBeforeUnload } from '@/platform/setLeaveConfirmation'
import { store } from '@/platform/store'
import {
  browserWindowTracker,
  crossWindowTextStorage,
  userTextStore,
  whenUserTextsLoaded,
} from '@/platform/userTextStore'
import { systemClock } from '@/tarn/clock'
import type { Attachment } from '@/tarn/outgoing/attachments'
import { draftKey } from '@/tarn/outgoing/drafts'
import { resolveReadableUri } from '@/tarn/outgoing/fileStore'
import type { QueuedMessage } from '@/tarn/outgoing/messageQueue'
import { outboxTurnId } from '@/tarn/outgoing/outboxTurns'
import { OutgoingContent } from '@/tarn/outgoing/outgoingContent'
import type { OutgoingMessage } from '@/tarn/outgoing/outgoingMessage'
import { SharedTextStore } from '@/tarn/outgoing/sharedTextStore'
import { tell } from '@/ui/dialogs/dialogQueue'

export const outgoingContent = new OutgoingContent({
  store: crossWindowTextStorage ? new SharedTextStore(crossWindowTextStorage) : userTextStore,
  earlierStore: store,
  files: appFileStorage,
  clock: systemClock,
  newId: randomUuid,
  windows: browserWindowTracker,
  freeSpace: () => turnCache.clearAll(),
})
deleteLeftovers().catch(() => {})
outgoingContent.store.onFullChange(() => {
  const isFull = outgoingContent.store.isFull()
  setConfirmBeforeUnload(isFull)
  if (isFull)
    tell(
      t('Storage full'),
      t('Free up space on this device. Until then, unsent text will be lost when you close Tarn.'),
    )
})

/** Before anything new can be picked, here or in another window: only what an earlier run left is looked at. */
async function deleteLeftovers(): Promise<void> {
  await whenUserTextsLoaded
  if (await browserWindowTracker.isAlone()) await outgoingContent.deleteUnusedContent()
}

const { messages: outboxMessages } = outgoingContent.outbox
const { messages: queuedMessages } = outgoingContent.queue

/** Under which the chat's draft is kept; without a chat, that of the next new one. */
export function useChatDraftKey(chatId?: string): string {
  // Not from the pairing, which is still being read when the first letter may be typed.
  return draftKey(useComputerId(), chatId)
}

/** The messages of a chat that have not arrived yet, oldest first. */
export function useOutgoing(conversationId: string): readonly OutgoingMessage[] {
  const read = () => outboxMessages.ofChat(conversationId)
  return useSyncExternalStore(outboxMessages.subscribe, read, read)
}

/** The first message of a chat that the computer doesn't know yet. */
export function useFirstOutgoingMessage(conversationId: string): OutgoingMessage | undefined {
  const read = () => outboxMessages.ofChat(conversationId).find(({ start }) => start)
  return useSyncExternalStore(outboxMessages.subscribe, read, read)
}

/** Whether messages wait for another computer than the paired one, and the user doesn't know it yet. */
export function useQuarantinedOutgoing(): boolean {
  const read = () => outgoingContent.outbox.messagesForOtherComputers().length > 0
  return useSyncExternalStore(outboxMessages.subscribe, read, read)
}

/** The messages of a chat that wait behind its running turn. */
export function useQueued(conversationId: string): readonly QueuedMessage[] {
  const read = () => queuedMessages.ofChat(conversationId)
  return useSyncExternalStore(queuedMessages.subscribe, read, read)
}

const NO_FILES: ReadonlyMap<string, readonly Attachment[]> = new Map()

/** The files of a chat's messages that only this phone has yet, by the id of the turn that shows them. */
export function useOutgoingFiles(conversationId: string): ReadonlyMap<string, readonly Attachment[]> {
  const messages = useOutgoing(conversationId)
  // Addresses of an earlier run of the app lead nowhere; those of this one can be shown at once.
  const [found, setFound] = useState<ReadonlyMap<string, Attachment>>(new Map())
  const hasFiles = messages.some(({ attachments }) => attachments.length > 0)
  useEffect(() => {
    if (!hasFiles) return
    let isCurrent = true
    const files = messages.flatMap(({ attachments }) => attachments)
    const shown = files.map(each => resolveReadableUri(outgoingContent.files, each).catch(() => each))
    Promise.all(shown).then(list => isCurrent && setFound(new Map(list.map(each => [each.id, each]))))
    return () => {
      isCurrent = false
    }
  }, [messages, hasFiles])
  return useMemo(() => {
    if (!hasFiles) return NO_FILES
    const sent = messages.filter(({ attachments }) => attachments.length > 0)
    return new Map(
      sent.map(({ id, attachments }) => [
        outboxTurnId(id),
        attachments.map(each => found.get(each.id) ?? each),
      ]),
    )
  }, [messages, found, hasFiles])
}

/** How much of a message's files has travelled, in per cent. */
export function useUploadPercentage(attachments: readonly Attachment[]): number {
  const read = () => Math.floor(100 * outgoingContent.uploads.uploadedFraction(attachments))
  return useSyncExternalStore(outgoingContent.uploads.subscribe, read, read)
}

/** Takes a waiting message back by its id; rows offer it only where this is given. */
export const OutboxCancel = createContext<((id: string) => void) | null>(null)
