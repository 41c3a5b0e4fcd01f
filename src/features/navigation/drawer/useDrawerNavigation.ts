// Navigation from the drawer. A drawer that covers the content closes when the user opens a page; a pinned one stays
// open.
import { usePathname } from 'expo-router'
import { useMemo } from 'react'
import { decodeUriComponentSafely, extractChatTarget } from '@/features/shell/chatNavigation'
import { closeOverlaysRequestedListeners } from '@/features/shell/closeOverlaysRequestedListeners'
import { useOptionalDrawerActions } from '@/features/shell/drawer/drawerActions'
import { confirmDiscard, hasUnsavedInputAt } from '@/ui/forms/confirmDiscard'
import { dismissSearchKeyboard } from '@/ui/search/dismissSearchKeyboard'
import { useStableCallback } from '@/ui/useStableCallback'

/** Navigation functions for the drawer's rows. The object stays the same when the user opens another page. */
export interface DrawerNavigation {
  /** The drawer covers the content, so it can be closed. */
  closable: boolean
  /** Returns the current path, even when called from an old callback. */
  path: () => string
  close: () => void
  /** Closes the drawer and replaces the current page. Asks first if unsaved input on the page would be lost. */
  leave: (navigate: () => void) => void
  /**
   * Closes the drawer and opens a page on top of the current one, so that no input is lost. Also use this for the home
   * page, because it asks about unsaved input itself.
   */
  visit: (push: () => void) => void
}

export function useDrawerNavigation(isDrawerPinned: boolean): DrawerNavigation {
  const actions = useOptionalDrawerActions()
  const overlayActions = isDrawerPinned ? null : actions
  const pathname = usePathname()
  const path = useStableCallback(() => pathname)
  // Closes the drawer if it covers the content. If the drawer is pinned, closes the tab bar's panels instead, because
  // they may cover the page.
  const close = useStableCallback(() => {
    dismissSearchKeyboard()
    if (overlayActions) overlayActions.close()
    else closeOverlaysRequestedListeners.notify()
  })
  const visit = useStableCallback((push: () => void) => {
    if (overlayActions) {
      dismissSearchKeyboard()
      overlayActions.closeThen(push)
    } else {
      close()
      push()
    }
  })
  // Ask about unsaved input only if the drawer is pinned. A drawer that slides over the content never covers a form.
  const leave = useStableCallback(async (navigate: () => void) => {
    if (overlayActions || (await confirmDiscard(hasUnsavedInputAt(pathname)))) visit(navigate)
  })
  const closable = overlayActions !== null
  return useMemo(() => ({ closable, path, close, leave, visit }), [closable, path, close, leave, visit])
}

const ROW_KEY_PREFIXES = [
  ['/tarnbot/', 'tarnbot:'],
  ['/tarnbot-room/', 'room:'],
] as const

/** Key of the drawer row for the conversation at this path. */
export function drawerRowKeyForPath(path: string): string | undefined {
  const chat = extractChatTarget(path)
  if (chat) return `chat:${chat.sessionId}`
  const [pathPrefix, keyPrefix] = ROW_KEY_PREFIXES.find(([start]) => path.startsWith(start)) ?? []
  return pathPrefix && keyPrefix + decodeUriComponentSafely(path.slice(pathPrefix.length).split('/')[0] ?? '')
}
