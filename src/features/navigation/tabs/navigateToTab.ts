// The one way from tab to tab: the screens don't pile up, and the chats' tab leads back to the chat that was left.
import { type Href, router } from 'expo-router'
import { navigationRef } from 'expo-router/build/global-state/navigationRef'
import { extractChatTarget, type RouteParams } from '@/features/shell/navigate'
import { routeForTab, type TabId } from '@/features/shell/places/places'
import { showPageBeforeNavigation } from '@/features/shell/stack/showPageBeforeNavigation'
import { afterPaint } from '@/ui/activity/afterPaint'
import { confirmDiscardThen, hasUnsavedInput } from '@/ui/forms/confirmDiscard'
import { dismissSearchKeyboard } from '@/ui/search/dismissSearchKeyboard'

const NEW_CHAT_PATH = '/'

/** Where the chats' tab was last. */
let chatPath = NEW_CHAT_PATH

export function rememberChatPath(path: string): void {
  chatPath = path || NEW_CHAT_PATH
}

/** The chat is no more: the way back would end at a chat that can't be read. */
export function clearRememberedChatPath(sessionId: string): void {
  if (extractChatTarget(chatPath)?.sessionId === sessionId) chatPath = NEW_CHAT_PATH
}

function pathForTab(tab: TabId, from: string): string {
  if (tab !== 'home') return routeForTab(tab)
  return chatPath === from ? NEW_CHAT_PATH : chatPath
}

export const doesTabOpenNewChat = (currentPath: string, tab: TabId) =>
  pathForTab(tab, currentPath) === NEW_CHAT_PATH

/** The router takes the next chat's page below for the wanted one's, whichever chat that is. */
function isNearestChatBelow(path: string): boolean {
  const [workspace] = navigationRef.getRootState().routes
  const pages = (workspace?.state?.routes ?? []) as readonly { name: string; params?: RouteParams }[]
  const chats = pages.flatMap(({ name, params }) => extractChatTarget({ pathname: `/${name}`, params }) ?? [])
  return chats.at(-1)?.sessionId === extractChatTarget(path)?.sessionId
}

/** Turns back from a page that is on show while the router has yet to follow. */
let cancelPendingNavigation: (() => void) | null = null

export function navigateToTab(currentPath: string, tab: TabId): void {
  const from = currentPath || NEW_CHAT_PATH
  cancelPendingNavigation?.()
  if (routeForTab(tab) === from) return
  const to = pathForTab(tab, from)
  dismissSearchKeyboard()
  if (to === NEW_CHAT_PATH) void confirmDiscardThen(startNavigation)
  else startNavigation()

  function startNavigation() {
    const hide = showPageBeforeNavigation(to)
    const stop = hide && afterPaint(navigate)
    cancelPendingNavigation = () => {
      stop?.()
      hide?.()
      cancelPendingNavigation = null
    }
    if (!hide) navigate()
  }

  function navigate() {
    cancelPendingNavigation = null
    // A chat that lies below the page already would have to be left once for each time. A form above it stays.
    if (to === NEW_CHAT_PATH || (tab === 'home' && !hasUnsavedInput() && isNearestChatBelow(to)))
      router.dismissTo(to as Href)
    else if (from === NEW_CHAT_PATH) router.push(to as Href)
    else router.replace(to as Href)
  }
}
