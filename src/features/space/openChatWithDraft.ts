// A wish for something of the space goes into a chat's draft: nothing reaches the computer before the user sends it.

import { addMessageWithQuote } from '@/features/composer/seams/composerInbox'
import { outgoingContent } from '@/features/sessions/outgoing'
import { chatHref, openConversationFromPage, openNewChat } from '@/features/shell/navigate'
import { removeInvisibleCharactersAndGaps } from '@/i18n/visibleText'
import { draftKey } from '@/tarn/outgoing/drafts'

// A wish may name things as their pages call themselves.
const { drafts } = outgoingContent

export function openNewChatWithDraft(computerId: string | undefined, draftText: string): void {
  drafts.appendToDraft(draftKey(computerId), removeInvisibleCharactersAndGaps(draftText))
  openNewChat()
}

interface SourceChat {
  id: string
  projectId: string
}

/** In the chat that made the item. */
export function openChatWithDraft(
  computerId: string | undefined,
  chat: SourceChat,
  item: string,
  instruction: string,
): void {
  addMessageWithQuote(
    item,
    removeInvisibleCharactersAndGaps(instruction),
    chat.id,
    draftKey(computerId, chat.id),
  )
  openConversationFromPage(chatHref(chat.projectId, chat.id))
}
