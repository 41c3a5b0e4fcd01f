// Everything the user writes on this phone: drafts, files, and messages that haven't arrived yet. Screens read it
// through the hooks in this file and change it with the operations of `outgoingMessageManager`.
import { createContext, useEffect, useMemo, useState, useSyncExternalStore } from 'react'
import { turnCache } from '@/features/connection/connectionDependencies'
import { useComputerId } from '@/features/connection/useConnection'
import { t } from '@/i18n'
import { attachmentStorage } from '@/platform/attachmentStorage'
import { randomUuid } from '@/platform/random'
import { setConfirmBeforeUnload } from '@/platform/setConfirmBeforeUnload'
import { appKeyValueStore } from '@/platform/store'
import {
  browserWindowRegistry,
  crossWindowTextStorage,
  unsentTextStore,
  whenUnsentTextsLoaded,
} from '@/platform/userTextStore'
import { systemClock } from '@/tarn/clock'
import type { Attachment } from '@/tarn/outgoing/attachments'
import type { QueuedMessage } from '@/tarn/outgoing/chatMessageQueue'
import { CrossWindowTextStore } from '@/tarn/outgoing/crossWindowTextStore'
import { draftKey } from '@/tarn/outgoing/drafts'
import { withReadableUri } from '@/tarn/outgoing/fileStore'
import { outboxTurnId } from '@/tarn/outgoing/outboxTurns'
import type { OutgoingMessage } from '@/tarn/outgoing/outgoingMessage'
import { OutgoingMessageManager } from '@/tarn/outgoing/outgoingMessageManager'
import { tell } from '@/ui/dialogs/dialogQueue'
import { defaultAccessOf } from './choice/defaultModels'

export const outgoingMessageManager = new OutgoingMessageManager({
  store: crossWindowTextStorage ? new CrossWindowTextStore(crossWindowTextStorage) : unsentTextStore,
  earlierStore: appKeyValueStore,
  files: attachmentStorage,
  clock: systemClock,
  newId: randomUuid,
  windows: browserWindowRegistry,
  freeSpace: () => turnCache.clearAll(),
  defaultAccessOf: computerFingerprint => defaultAccessOf(computerFingerprint),
})
deleteLeftovers().catch(() => {})
outgoingMessageManager.store.onFullChange(() => {
  const isFull = outgoingMessageManager.store.isFull()
  setConfirmBeforeUnload(isFull)
  if (isFull)
    tell(
      t('Storage full'),
      t('Free up space on this device. Until then, unsent text will be lost when you close Tarn.'),
    )
})

/**
 * Deletes files that an earlier run of the app has left behind. Must start before the user can pick new files, here or
 * in another window.
 */
async function deleteLeftovers(): Promise<void> {
  await whenUnsentTextsLoaded
  if (await browserWindowRegistry.isAlone()) await outgoingMessageManager.deleteUnusedDraftsAndFiles()
  else await outgoingMessageManager.deleteLongUnusedFiles(appKeyValueStore)
}

const { messages: outboxMessages } = outgoingMessageManager.outbox
const { messages: queuedMessages } = outgoingMessageManager.queue

/** Storage key of the chat's draft or, without a chat, of the draft for the next new one. */
export function useChatDraftKey(chatId?: string): string {
  // Don't use the pairing: it may still be loading when the user types the first letter.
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

/** True if messages are waiting for a computer other than the paired one, and the user hasn't been told yet. */
export function useQuarantinedOutgoing(): boolean {
  const read = () => outgoingMessageManager.outbox.messagesForOtherComputers().length > 0
  return useSyncExternalStore(outboxMessages.subscribe, read, read)
}

/** The queued messages of a chat. They wait until its running turn has ended. */
export function useQueued(conversationId: string): readonly QueuedMessage[] {
  const read = () => queuedMessages.ofChat(conversationId)
  return useSyncExternalStore(queuedMessages.subscribe, read, read)
}

const NO_FILES: ReadonlyMap<string, readonly Attachment[]> = new Map()

/** Files of a chat's messages that haven't arrived yet, by the id of the turn that shows them. */
export function useOutgoingFilesByTurnId(conversationId: string): ReadonlyMap<string, readonly Attachment[]> {
  const messages = useOutgoing(conversationId)
  // The URIs of files may be invalid after a restart of the app, so look them up again.
  const [readableFiles, setReadableFiles] = useState<ReadonlyMap<string, Attachment>>(new Map())
  const hasFiles = messages.some(({ attachments }) => attachments.length > 0)
  useEffect(() => {
    if (!hasFiles) return
    let isCurrent = true
    const files = messages.flatMap(({ attachments }) => attachments)
    const lookups = files.map(each => withReadableUri(outgoingMessageManager.files, each).catch(() => each))
    Promise.all(lookups).then(
      list => isCurrent && setReadableFiles(new Map(list.map(each => [each.id, each]))),
    )
    return () => {
      isCurrent = false
    }
  }, [messages, hasFiles])
  return useMemo(() => {
    if (!hasFiles) return NO_FILES
    const messagesWithFiles = messages.filter(({ attachments }) => attachments.length > 0)
    return new Map(
      messagesWithFiles.map(({ id, attachments }) => [
        outboxTurnId(id),
        attachments.map(each => readableFiles.get(each.id) ?? each),
      ]),
    )
  }, [messages, readableFiles, hasFiles])
}

export function useUploadPercentage(attachments: readonly Attachment[]): number {
  const read = () => Math.floor(100 * outgoingMessageManager.uploads.uploadedFraction(attachments))
  return useSyncExternalStore(outgoingMessageManager.uploads.subscribe, read, read)
}

/** Function that cancels a waiting message by its id. If it is null, message rows don't offer to cancel. */
export const OutboxCancel = createContext<((messageId: string) => void) | null>(null)
