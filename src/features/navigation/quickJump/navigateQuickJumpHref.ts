// Opens the target of a quick-jump row, with the same navigation rules as the rest of the app.
import { type Href, router } from 'expo-router'
import { openConversation, openNewChat, type RouteOrPath } from '@/features/shell/chatNavigation'
import { PLACES } from '@/features/shell/places/navigationDestinations'
import { dismissSearchKeyboard } from '@/ui/search/dismissSearchKeyboard'
import { navigateToTab } from '../tabs/navigateToTab'

const CONVERSATION_PATH = /^\/(project|tarnbot|tarnbot-room|hub-chat)\//

export function navigateQuickJumpHref(currentPath: string, target: RouteOrPath): void {
  dismissSearchKeyboard()
  const { pathname, params = {} } = typeof target === 'string' ? { pathname: target } : target
  const place = PLACES.find(({ route }) => route === pathname)
  if (pathname === '/') openNewChat(params)
  else if (CONVERSATION_PATH.test(pathname)) openConversation(target, currentPath)
  else if (place) navigateToTab(currentPath, place.id)
  else router.push(target as Href)
}
