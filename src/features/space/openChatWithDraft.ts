// Adds a request about an item to a chat's draft and opens the chat. The computer receives nothing until the user sends
// the message. Each request is cleaned with `removeInvisibleCharactersAndLongGaps`, because it can contain titles that
// other people or websites have chosen.

import { addMessageWithQuote } from '@/features/composer/api/composerInbox'
import { outgoingMessageManager } from '@/features/sessions/outgoingMessages'
import { chatHref, openConversationFromPage, openNewChat } from '@/features/shell/chatNavigation'
import { removeInvisibleCharactersAndLongGaps } from '@/i18n/invisibleCharacters'
import { draftKey } from '@/tarn/outgoing/drafts'

const { drafts } = outgoingMessageManager

export function openNewChatWithDraft(computerId: string | undefined, draftText: string): void {
  drafts.appendToDraft(draftKey(computerId), removeInvisibleCharactersAndLongGaps(draftText))
  openNewChat()
}

interface SourceChat {
  id: string
  projectId: string
}

/** Adds the request to the draft of the chat that made the item, and opens this chat. */
export function openChatWithDraft(
  computerId: string | undefined,
  chat: SourceChat,
  itemReference: string,
  instruction: string,
): void {
  addMessageWithQuote(
    itemReference,
    removeInvisibleCharactersAndLongGaps(instruction),
    chat.id,
    draftKey(computerId, chat.id),
  )
  openConversationFromPage(chatHref(chat.projectId, chat.id))
}
