// A wish for something of the space goes into a chat's draft: nothing reaches the computer before the user sends it.

import { sayAbout } from '@/features/composer/seams/composerInbox'
import { outgoing } from '@/features/sessions/outgoing'
import { chatHref, openConversationFromPage, openNewChat } from '@/features/shell/navigate'
import { visibleAtOnce } from '@/i18n/visibleText'
import { draftKey } from '@/tarn/outgoing/drafts'

// A wish may name things as their pages call themselves.
const { drafts } = outgoing

export function askInNewChat(computerId: string | undefined, text: string): void {
  drafts.addToDraft(draftKey(computerId), visibleAtOnce(text))
  openNewChat()
}

interface SourceChat {
  id: string
  projectId: string
}

/** In the chat that made the item. */
export function askInChat(
  computerId: string | undefined,
  chat: SourceChat,
  item: string,
  wish: string,
): void {
  sayAbout(item, visibleAtOnce(wish), chat.id, draftKey(computerId, chat.id))
  openConversationFromPage(chatHref(chat.projectId, chat.id))
}
