// The ways out of the drawer. One over the content closes behind whoever leaves; one beside it stays.
import { usePathname } from 'expo-router'
import { useMemo } from 'react'
import { useOptionalDrawerActions } from '@/features/shell/drawer/drawerActions'
import { externalNavigationEvents } from '@/features/shell/externalNavigationEvents'
import { decodeUriComponentSafely, extractChatTarget } from '@/features/shell/navigate'
import { confirmDiscard, hasUnsavedInputAt } from '@/ui/forms/confirmDiscard'
import { dismissSearchKeyboard } from '@/ui/search/dismissSearchKeyboard'
import { useStableCallback } from '@/ui/useStableCallback'

/** The same for the drawer's life. */
export interface DrawerNavigation {
  /** It lies over the content. */
  closable: boolean
  /** The address of the moment, also for what ends later. */
  path: () => string
  close: () => void
  /** To what takes the place of the page on display. */
  leave: (navigate: () => void) => void
  /** To a page above that one, which stays, or to the home, before which forms are asked about anyway. */
  visit: (push: () => void) => void
}

export function useDrawerNavigation(isDrawerPinned: boolean): DrawerNavigation {
  const actions = useOptionalDrawerActions()
  const overlayActions = isDrawerPinned ? null : actions
  const pathname = usePathname()
  const path = useStableCallback(() => pathname)
  // What stands beside the content stays, but the tab bar's menu may lie over the page.
  const close = useStableCallback(() => {
    dismissSearchKeyboard()
    if (overlayActions) overlayActions.close()
    else externalNavigationEvents.notify()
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
  // Beside the drawer there may be a form. It never lies over one.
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

/** The key of the row that stands for an address's conversation. */
export function drawerRowKeyForPath(path: string): string | undefined {
  const chat = extractChatTarget(path)
  if (chat) return `chat:${chat.sessionId}`
  const [pathPrefix, keyPrefix] = ROW_KEY_PREFIXES.find(([start]) => path.startsWith(start)) ?? []
  return pathPrefix && keyPrefix + decodeUriComponentSafely(path.slice(pathPrefix.length).split('/')[0] ?? '')
}
