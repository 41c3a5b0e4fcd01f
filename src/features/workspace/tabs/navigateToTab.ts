// The one way from tab to tab: the screens don't pile up, and the chats' tab leads back to the chat that was left.
import { type Href, router } from 'expo-router'
import { extractChatTarget } from '@/features/chat/navigate'
import { routeForTab, type TabId } from '@/features/shell/places/places'
import { dismissSearchKeyboard } from '@/ui/search/dismissSearchKeyboard'

const NEW_CHAT = '/'

/** Where the chats' tab was last. */
let chatPath = NEW_CHAT

export function rememberChatPath(path: string): void {
  chatPath = path || NEW_CHAT
}

/** The chat is no more: the way back would end at a chat that can't be read. */
export function forgetChat(sessionId: string): void {
  if (extractChatTarget(chatPath)?.sessionId === sessionId) chatPath = NEW_CHAT
}

export function navigateToTab(currentPath: string, tab: TabId): void {
  const from = currentPath || NEW_CHAT
  const to = routeForTab(tab)
  if (to === from) return
  dismissSearchKeyboard()
  if (tab !== 'home') {
    if (from === NEW_CHAT) router.push(to as Href)
    else router.replace(to as Href)
  } else if (chatPath !== NEW_CHAT && chatPath !== from) router.replace(chatPath as Href)
  else router.dismissTo(NEW_CHAT)
}
