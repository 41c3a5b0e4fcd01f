// How the composer of a chat sends messages: at once, or queued behind the running turn.
import { useIsComputerConnected } from '@/features/connection/useConnection'
import { t } from '@/i18n'
import { plainFailure } from '@/i18n/failures/plainFailureText'
import type { AppMention } from '@/tarn/appChatReference'
import { waitsForApproval } from '@/tarn/conversation/question'
import { ChatGoneError } from '@/tarn/link/requestErrors'
import type { Attachment } from '@/tarn/outgoing/attachments'
import type { QueuedMessage, SendQueuedMessage } from '@/tarn/outgoing/chatMessageQueue'
import { draftKey } from '@/tarn/outgoing/drafts'
import { deleteSavedContent } from '@/tarn/outgoing/fileStore'
import { MessageRefusedError } from '@/tarn/outgoing/outbox'
import { computerFingerprintOfScope, currentPairingScope } from '@/tarn/pairing/pairingStorageScope'
import { type FormatTitle, tell } from '@/ui/dialogs/dialogQueue'
import { useTrackChatTitle } from './chatDialogTitles'
import { outgoingMessageManager, useQueued } from './outgoingMessages'
import { type ConversationStatus, isTarnbotConversation } from './useWorkspace'

const { drafts, files, outbox, queue, uploads } = outgoingMessageManager

export interface ChatSendActions {
  /** Messages that wait behind the running turn, in the order in which they will be sent. */
  queued: readonly QueuedMessage[]
  /** True if a new message would be queued instead of being sent at once. */
  queues: boolean
  onSend: (text: string, attachments: readonly Attachment[], appMention?: AppMention) => Promise<void>
  onQueue: (text: string, attachments: readonly Attachment[], appMention?: AppMention) => void
  /**
   * Sends a queued message into the running turn. Null while offline, and while the turn waits for an approval, because
   * the agent would take a message as a refusal.
   */
  steer: ((id: string) => void) | null
  /** No turn is running. Queued messages wait until the user sends them with `steer`. */
  isIdle: boolean
  removeQueued: (id: string) => void
}

type ChatState = Pick<ConversationStatus, 'known' | 'busy' | 'question'>

/** Decides what happens to a new message: it joins the running turn, waits behind it, or is sent at once. */
function messageRoute({ busy, question }: ChatState, queuedCount: number) {
  const waitsForConsent = question !== null && waitsForApproval(question)
  // While the agent waits for an answer, a new message joins the running turn. In the queue, it would wait for a turn
  // that is itself waiting for the user.
  const joinsTurn = question !== null && !waitsForConsent
  return { waitsForConsent, joinsTurn, queues: !joinsTurn && (busy || waitsForConsent || queuedCount > 0) }
}

/**
 * Sends a message from outside the composer to an open chat. Such a message never answers a question. If it is refused,
 * the caller must offer it again, because it doesn't stay in the chat's draft. It does stay there if `isOfferedAgain`
 * returns false, for example because the user has left the screen that would offer it.
 */
export async function sendMessageToChat(
  conversationId: string,
  state: ChatState,
  text: string,
  attachments: readonly Attachment[],
  isOfferedAgain = () => true,
): Promise<void> {
  const { joinsTurn, queues } = messageRoute(state, queue.messages.ofChat(conversationId).length)
  if (queues || joinsTurn) {
    queue.enqueue(conversationId, text, attachments)
    return
  }
  const chatDraftKey = draftKey(computerFingerprintOfScope(currentPairingScope()), conversationId)
  try {
    await outbox.submitMessage({ conversationId, text, attachments })
  } catch (failure) {
    // If the chat is gone, the caller's buttons are gone, too. The text then stays in the draft for new chats.
    const isInChatDraft = failure instanceof MessageRefusedError && !(failure.cause instanceof ChatGoneError)
    if (isInChatDraft && isOfferedAgain() && drafts.removeSent(chatDraftKey, text, attachments)) {
      for (const attachment of attachments) uploads.cancelUpload(attachment)
      deleteSavedContent(files, attachments)
    }
    throw failure
  }
}

/** `formatText` converts the text that the user typed to the text that is sent. */
export function useChatSendActions(
  conversationId: string,
  state: ChatState,
  formatText: (text: string) => string = unchanged,
): ChatSendActions {
  const queued = useQueued(conversationId)
  const { waitsForConsent, joinsTurn, queues } = messageRoute(state, queued.length)
  const connected = useIsComputerConnected()
  const trackTitle = useTrackChatTitle(conversationId)
  const sendNow = (id: string) => sendQueued(id, state.busy, trackTitle())
  return {
    queued,
    queues,
    onSend: (text, attachments, appMention) =>
      outbox.submitMessage({
        conversationId,
        text: formatText(text),
        attachments,
        ...(appMention && { appMention }),
        ...(joinsTurn && { steer: true }),
      }),
    onQueue(text, attachments, appMention) {
      queue.enqueue(conversationId, formatText(text), attachments, appMention)
    },
    steer: connected && !waitsForConsent ? sendNow : null,
    isIdle: state.known && !state.busy,
    removeQueued,
  }
}

const unchanged = (text: string) => text

function sendQueued(id: string, busy: boolean, formatTitle: FormatTitle): void {
  // If the message can't leave the phone, it returns to the front of the queue.
  const send: SendQueuedMessage = message => {
    // A Tarnbot handles new messages after its current work, so don't send the message into its running turn.
    const steer = busy && !isTarnbotConversation(message.conversationId)
    return outbox.submitMessage({ ...message, createdAt: Date.now(), ...(steer && { steer }) }, queue.putBack)
  }
  queue.sendQueuedNow(id, send, failure => tell(t('Couldn’t send'), plainFailure(failure), formatTitle))
}

const removeQueued = (id: string): void => queue.removeQueued(id)
