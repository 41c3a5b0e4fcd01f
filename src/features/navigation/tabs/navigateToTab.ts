// Switches between tabs. Keeps the navigation stack short, and returns from other tabs to the chat that was open
// before.
import { type Href, router } from 'expo-router'
import { extractChatTarget, isNearestConversationBelow } from '@/features/shell/chatNavigation'
import { routeForTab, type TabId } from '@/features/shell/places/navigationDestinations'
import { showTabPageBeforeNavigation } from '@/features/shell/stack/showTabPageBeforeNavigation'
import { afterPaint } from '@/ui/activity/afterPaint'
import { confirmDiscardThen, hasUnsavedInput } from '@/ui/forms/confirmDiscard'
import { dismissSearchKeyboard } from '@/ui/search/dismissSearchKeyboard'

const NEW_CHAT_PATH = '/'

/** Path of the page that was last open in the chat tab. */
let chatPath = NEW_CHAT_PATH

export function rememberChatPath(path: string): void {
  chatPath = path || NEW_CHAT_PATH
}

/** Called when a chat was removed, so that the chat tab doesn't lead back to it. */
export function clearRememberedChatPath(sessionId: string): void {
  if (extractChatTarget(chatPath)?.sessionId === sessionId) chatPath = NEW_CHAT_PATH
}

/** The chat tab leads back to the last chat, or to a new one if that chat is already open. */
function pathForTab(tab: TabId, from: string): string {
  if (tab !== 'home') return routeForTab(tab)
  return chatPath === from ? NEW_CHAT_PATH : chatPath
}

export const doesTabOpenNewChat = (currentPath: string, tab: TabId) =>
  pathForTab(tab, currentPath) === NEW_CHAT_PATH

/** Cancels a navigation that hasn't reached the router yet and hides the page that is already displayed for it. */
let cancelPendingNavigation: (() => void) | null = null

/** `onDeclined` is called if the user stays on the current page to keep unsaved input. */
export function navigateToTab(currentPath: string, tab: TabId, onDeclined?: () => void): void {
  const from = currentPath || NEW_CHAT_PATH
  cancelPendingNavigation?.()
  if (routeForTab(tab) === from) return
  const to = pathForTab(tab, from)
  dismissSearchKeyboard()
  if (to === NEW_CHAT_PATH) void confirmDiscardThen(startNavigation, onDeclined)
  else startNavigation()

  function startNavigation() {
    const hide = showTabPageBeforeNavigation(to)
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
    // If the page is already in the stack, go back to it instead of adding it a second time. But going back would close
    // a form with unsaved input, so in that case only replace the current page.
    const isInStack = tab === 'home' ? isNearestConversationBelow(to) : from.startsWith(`${to}/`)
    if (to === NEW_CHAT_PATH || (isInStack && !hasUnsavedInput())) router.dismissTo(to as Href)
    else if (from === NEW_CHAT_PATH) router.push(to as Href)
    else router.replace(to as Href)
  }
}
