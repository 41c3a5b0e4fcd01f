// A wish for something of the space goes into a chat's draft: nothing reaches the computer before the user sends it.

import { quoteInto } from '@/features/composer/seams/composerInbox'
import { outgoing } from '@/features/sessions/outgoing'
import { chatHref, openConversationFromPage, openNewChat } from '@/features/shell/navigate'
import { visibleAtOnce } from '@/i18n/visibleText'
import { draftKey } from '@/tarn/outgoing/drafts'

const { drafts } = outgoing

/** A wish names things as their pages call themselves. */
const addToDraft = (key: string, wish: string) => drafts.addToDraft(key, visibleAtOnce(wish))

export function askInNewChat(computerId: string | undefined, text: string): void {
  addToDraft(draftKey(computerId), text)
  openNewChat()
}

interface SourceChat {
  id: string
  projectId: string
}

/** In the chat that made the item, with the item quoted. */
export function askInChat(
  computerId: string | undefined,
  chat: SourceChat,
  quote: string,
  text: string,
): void {
  addToDraft(draftKey(computerId, chat.id), text)
  quoteInto(chat.id, quote)
  openConversationFromPage(chatHref(chat.projectId, chat.id))
}
