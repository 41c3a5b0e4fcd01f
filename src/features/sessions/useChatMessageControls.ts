// How a chat's composer hands its messages on: at once, or behind the turn that runs.
import { useIsComputerConnected } from '@/features/connection/useConnection'
import { t } from '@/i18n'
import { plainFailure } from '@/i18n/failures/plainFailure'
import type { AppMention } from '@/tarn/appChatReference'
import { isApprovalPrompt } from '@/tarn/conversation/question'
import type { Attachment } from '@/tarn/outgoing/attachments'
import type { QueuedMessage, SendQueuedMessage } from '@/tarn/outgoing/messageQueue'
import { type FormatTitle, tell } from '@/ui/dialogs/dialogQueue'
import { outgoingContent, useQueued } from './outgoing'
import { useTrackChatTitle } from './trackChatTitle'
import { type ConversationStatus, isTarnbotConversation } from './useWorkspace'

const { outbox, queue } = outgoingContent

export interface ChatMessageControls {
  /** Behind the running turn, oldest first. */
  queued: readonly QueuedMessage[]
  /** New messages go there too. */
  queues: boolean
  onSend: (text: string, attachments: readonly Attachment[], appMention?: AppMention) => Promise<void>
  onQueue: (text: string, attachments: readonly Attachment[], appMention?: AppMention) => void
  /** Into the running turn; not while that waits for consent, which a message would take for a no. */
  steer: ((id: string) => void) | null
  /** No turn runs: what is queued waits for the user, who sends it on with `steer`. */
  isIdle: boolean
  removeQueued: (id: string) => void
}

type ChatState = Pick<ConversationStatus, 'known' | 'busy' | 'question'>

/** What becomes of a new message: it joins the running turn, waits behind it, or goes out at once. */
function messageRoute({ busy, question }: ChatState, waiting: number) {
  const waitsForConsent = question !== null && isApprovalPrompt(question)
  // Behind a turn that waits for the user's answer, that answer would wait for ever.
  const joinsTurn = question !== null && !waitsForConsent
  return { waitsForConsent, joinsTurn, queues: !joinsTurn && (busy || waitsForConsent || waiting > 0) }
}

/** For what is said in an open chat elsewhere than in its composer: it answers no question. */
export async function sendMessageToChat(
  conversationId: string,
  state: ChatState,
  text: string,
  attachments: readonly Attachment[],
): Promise<void> {
  const { joinsTurn, queues } = messageRoute(state, queue.messages.ofChat(conversationId).length)
  if (queues || joinsTurn) queue.enqueue(conversationId, text, attachments)
  else await outbox.submitMessage({ conversationId, text, attachments })
}

/** `formatText` gives a message the form in which it goes out. */
export function useChatMessageControls(
  conversationId: string,
  state: ChatState,
  formatText: (text: string) => string = unchanged,
): ChatMessageControls {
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
  // One that can't leave the phone goes back to its place in the queue.
  const send: SendQueuedMessage = message => {
    // A Tarnbot takes a message up after what it does now.
    const steer = busy && !isTarnbotConversation(message.conversationId)
    return outbox.submitMessage({ ...message, createdAt: Date.now(), ...(steer && { steer }) }, queue.putBack)
  }
  queue.sendQueuedNow(id, send, failure => tell(t('Couldn’t send'), plainFailure(failure), formatTitle))
}

const removeQueued = (id: string): void => queue.removeQueued(id)
