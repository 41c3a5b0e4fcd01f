// Opens what a row of the quick-jump panel leads to, as the rest of the app would.
import { type Href, router } from 'expo-router'
import { openConversation, openNewChat, type RouteReference } from '@/features/shell/navigate'
import { PLACES } from '@/features/shell/places/places'
import { dismissSearchKeyboard } from '@/ui/search/dismissSearchKeyboard'
import { navigateToTab } from '../tabs/navigateToTab'

const CONVERSATION = /^\/(project|tarnbot|tarnbot-room|hub-chat)\//

export function navigateQuickJumpHref(currentPath: string, to: RouteReference): void {
  dismissSearchKeyboard()
  const { pathname, params = {} } = typeof to === 'string' ? { pathname: to } : to
  const place = PLACES.find(({ route }) => route === pathname)
  if (pathname === '/') openNewChat(params)
  else if (CONVERSATION.test(pathname)) openConversation(to, currentPath)
  else if (place) navigateToTab(currentPath, place.id)
  else router.push(to as Href)
}
