// Opens the target of a quick-jump row, with the same navigation rules as the rest of the app.
import { type Href, router } from 'expo-router'
import { openFile } from '@/features/media/openFile'
import { openConversation, openNewChat } from '@/features/shell/chatNavigation'
import { PLACES } from '@/features/shell/places/navigationDestinations'
import { dismissSearchKeyboard } from '@/ui/search/dismissSearchKeyboard'
import { navigateToTab } from '../tabs/navigateToTab'
import type { QuickJumpTarget } from './quickJumpPanelContent'

/**
 * The slash at the end demands something below the section. Route patterns such as
 * '/tarnbot/[tarnbotId]' match too, while '/hubs/new' doesn't.
 */
const CONVERSATION_PATH = /^\/(project|tarnbot|tarnbot-room|hub-chat)\//

/**
 * Files are handled first, because a target with a `ref` is no route. After that the order is new
 * chat, conversation, tab, other page.
 */
export function navigateQuickJumpHref(currentPath: string, target: QuickJumpTarget): void {
  dismissSearchKeyboard()
  if (typeof target === 'object' && 'ref' in target) {
    openFile(target)
    return
  }
  const { pathname, params = {} } = typeof target === 'string' ? { pathname: target } : target
  // Compares the whole route: '/space' switches the tab, but '/hubs/new' is pushed as a page.
  const place = PLACES.find(({ route }) => route === pathname)
  if (pathname === '/') openNewChat(params)
  else if (CONVERSATION_PATH.test(pathname)) openConversation(target, currentPath)
  else if (place) navigateToTab(currentPath, place.id)
  else router.push(target as Href)
}
