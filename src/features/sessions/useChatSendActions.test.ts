/*
 * Checks where a message's text and attachment end up when the computer refuses a message sent
 * from outside the composer. A fake sender rejects the request, while the real outbox and drafts
 * run behind `sendMessageToChat`. Each case then reads both the chat's draft and the one for new
 * chats, which the cases share through one manager.
 */
import { afterEach, expect, test } from 'vitest'
import { ChatGoneError, TarnRpcError } from '@/tarn/link/requestErrors'
import { draftKey } from '@/tarn/outgoing/drafts'
import type { OutgoingMessageSender } from '@/tarn/outgoing/messageSender'
import { bindPairingScope } from '@/tarn/pairing/pairingStorageScope'
import { FINGERPRINT, SCOPE, sampleAttachment, uploadedRef } from '@/tarn/testing/outgoingPhone'
import { outgoingMessageManager } from './outgoingMessages'
import { sendMessageToChat } from './useChatSendActions'

const { drafts } = outgoingMessageManager
const [chatKey, newChatKey] = [draftKey(FINGERPRINT, 'chat'), draftKey(FINGERPRINT)]

afterEach(() => {
  for (const key of [chatKey, newChatKey]) drafts.deleteDraft(key)
})

// The typed "Yes" and the refused "Yes" are equal on purpose: "Yes\n\nYes" shows that both are
// kept, a single "Yes" that just one copy was removed.
test.each([
  ["leaves only what the user has typed in the chat's draft", new TarnRpcError('No.'), true, 'Yes', '', 0],
  [
    "stays in the chat's draft if nothing else offers it",
    new TarnRpcError('No.'),
    false,
    'Yes\n\nYes',
    '',
    1,
  ],
  ['moves to the draft for new chats if the chat is gone', new ChatGoneError(), true, '', 'Yes\n\nYes', 1],
])(
  'a refused message from outside the composer %s',
  async (_, refusal, isOfferedAgain, chatDraft, newChatDraft, fileCount) => {
    // `sendMessageToChat` derives its draft key from the current scope, so this must be bound
    // first.
    bindPairingScope(SCOPE)
    const messageSender: OutgoingMessageSender = {
      isOnline: () => true,
      onChange: () => () => {},
      uploaderFor: conversationId => ({
        conversationId,
        upload: async ({ id, name }) => uploadedRef(id, name),
        cancel: async () => {},
      }),
      cancelUpload: async () => {},
      send: () => Promise.reject(refusal),
      hasArrived: () => false,
      isOnComputer: async () => false,
      chats: () => null,
      hasConversation: async () => true,
      lastListedSettings: () => undefined,
      restrictChat: () => {},
      onRefused: () => {},
    }
    const stop = outgoingMessageManager.startSending(messageSender)
    drafts.writeDraft(chatKey, 'Yes')
    // With no running turn, no question and an empty queue, the message goes to the outbox instead
    // of being queued.
    const idle = { known: true, busy: false, question: null }
    const mask = sampleAttachment('mask', { data: 'x' })
    const sending = sendMessageToChat('chat', idle, 'Yes', [mask], () => isOfferedAgain)
    await expect(sending).rejects.toThrow(refusal.message)
    expect([drafts.readDraft(chatKey), drafts.readDraft(newChatKey)]).toEqual([chatDraft, newChatDraft])
    // Counts the files of both drafts together, so 0 means the mask was removed along with its
    // text.
    expect([chatKey, newChatKey].flatMap(key => drafts.readDraftFiles(key))).toHaveLength(fileCount)
    stop()
  },
)
