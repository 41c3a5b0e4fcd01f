// What the user writes on this phone: drafts, files, and messages on their way. Screens read it through the hooks
// here and change it through the operations of `outgoing`.
import { createContext, useEffect, useMemo, useState, useSyncExternalStore } from 'react'
import { turnCache } from '@/features/connection/thisPhone'
import { useComputerId } from '@/features/connection/useConnection'
import { t } from '@/i18n'
import { files } from '@/platform/files'
import { askBeforeLeaving } from '@/platform/leaving'
import { randomUuid } from '@/platform/random'
import { store } from '@/platform/store'
import { shelf, windows, words, wordsRead } from '@/platform/words'
import { systemClock } from '@/tarn/clock'
import type { Attachment } from '@/tarn/outgoing/attachments'
import { outboxTurnId } from '@/tarn/outgoing/deliveredMessages'
import { draftKey } from '@/tarn/outgoing/drafts'
import { readable } from '@/tarn/outgoing/keptFiles'
import type { QueuedMessage } from '@/tarn/outgoing/messageQueue'
import { Outgoing } from '@/tarn/outgoing/outgoing'
import type { OutgoingMessage } from '@/tarn/outgoing/outgoingMessage'
import { SharedWords } from '@/tarn/outgoing/sharedWords'
import { tell } from '@/ui/dialogs/dialogQueue'

export const outgoing = new Outgoing({
  store: shelf ? new SharedWords(shelf) : words,
  earlierStore: store,
  files,
  clock: systemClock,
  newId: randomUuid,
  windows,
  makeRoom: () => turnCache.forgetAll(),
})
sweep().catch(() => {})
outgoing.store.onFull(() => {
  const isFull = outgoing.store.isFull()
  askBeforeLeaving(isFull)
  if (isFull)
    tell(
      t('Storage full'),
      t('Free up space on this device. Until then, unsent text will be lost when you close Tarn.'),
    )
})

/** Before anything new can be picked, here or in another window: only what an earlier run left is looked at. */
async function sweep(): Promise<void> {
  await wordsRead
  if (await windows.isAlone()) await outgoing.sweep()
}

const { messages: sent } = outgoing.outbox
const { messages: queued } = outgoing.queue

/** Under which the chat's draft is kept; without a chat, that of the next new one. */
export function useDraftKey(chatId?: string): string {
  // Not from the pairing, which is still being read when the first letter may be typed.
  return draftKey(useComputerId(), chatId)
}

/** The messages of a chat that have not arrived yet, oldest first. */
export function useOutgoing(conversationId: string): readonly OutgoingMessage[] {
  const read = () => sent.of(conversationId)
  return useSyncExternalStore(sent.subscribe, read, read)
}

/** The first message of a chat that the computer doesn't know yet. */
export function useStartingMessage(conversationId: string): OutgoingMessage | undefined {
  const read = () => sent.of(conversationId).find(({ start }) => start)
  return useSyncExternalStore(sent.subscribe, read, read)
}

/** Whether messages wait for another computer than the paired one, and the user doesn't know it yet. */
export function useQuarantinedOutgoing(): boolean {
  const read = () => outgoing.outbox.quarantined().length > 0
  return useSyncExternalStore(sent.subscribe, read, read)
}

/** The messages of a chat that wait behind its running turn. */
export function useQueued(conversationId: string): readonly QueuedMessage[] {
  const read = () => queued.of(conversationId)
  return useSyncExternalStore(queued.subscribe, read, read)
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
    const shown = files.map(each => readable(outgoing.files, each).catch(() => each))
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
export function usePercentUploaded(attachments: readonly Attachment[]): number {
  const read = () => Math.floor(100 * outgoing.uploads.shareOf(attachments))
  return useSyncExternalStore(outgoing.uploads.subscribe, read, read)
}

/** Takes a waiting message back by its id; rows offer it only where this is given. */
export const OutboxCancel = createContext<((id: string) => void) | null>(null)
