// The one way from tab to tab: the screens don't pile up, and the chats' tab leads back to the chat that was left.
import { type Href, router } from 'expo-router'
import { navigationRef } from 'expo-router/build/global-state/navigationRef'
import { extractChatTarget, type RouteParams } from '@/features/shell/navigate'
import { routeForTab, type TabId } from '@/features/shell/places/places'
import { showAhead } from '@/features/shell/stack/showAhead'
import { afterPaint } from '@/ui/activity/afterPaint'
import { isAnythingWritten, unwind } from '@/ui/forms/mayDiscard'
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

function addressOf(tab: TabId, from: string): string {
  if (tab !== 'home') return routeForTab(tab)
  return chatPath === from ? NEW_CHAT : chatPath
}

export const leadsHome = (from: string, tab: TabId) => addressOf(tab, from) === NEW_CHAT

/** The router takes the next chat's page below for the wanted one's, whichever chat that is. */
function liesBelow(path: string): boolean {
  const [workspace] = navigationRef.getRootState().routes
  const pages = (workspace?.state?.routes ?? []) as readonly { name: string; params?: RouteParams }[]
  const chats = pages.flatMap(({ name, params }) => extractChatTarget({ pathname: `/${name}`, params }) ?? [])
  return chats.at(-1)?.sessionId === extractChatTarget(path)?.sessionId
}

/** Turns back from a page that is on show while the router has yet to follow. */
let turnBack: (() => void) | null = null

export function navigateToTab(currentPath: string, tab: TabId): void {
  const from = currentPath || NEW_CHAT
  turnBack?.()
  if (routeForTab(tab) === from) return
  const to = addressOf(tab, from)
  dismissSearchKeyboard()
  if (to === NEW_CHAT) void unwind(leave)
  else leave()

  function leave() {
    const hide = showAhead(to)
    const stop = hide && afterPaint(go)
    turnBack = () => {
      stop?.()
      hide?.()
      turnBack = null
    }
    if (!hide) go()
  }

  function go() {
    turnBack = null
    // A chat that lies below the page already would have to be left once for each time. A form above it stays.
    if (to === NEW_CHAT || (tab === 'home' && !isAnythingWritten() && liesBelow(to)))
      router.dismissTo(to as Href)
    else if (from === NEW_CHAT) router.push(to as Href)
    else router.replace(to as Href)
  }
}
