// The ways out of the drawer. One over the content closes behind whoever leaves; one beside it stays.
import { usePathname } from 'expo-router'
import { useMemo } from 'react'
import { useOptionalDrawerActions } from '@/features/shell/drawer/drawerActions'
import { ledAway } from '@/features/shell/ledAway'
import { decoded, extractChatTarget } from '@/features/shell/navigate'
import { isWrittenAt, mayDiscard } from '@/ui/forms/mayDiscard'
import { dismissSearchKeyboard } from '@/ui/search/dismissSearchKeyboard'
import { useStableCallback } from '@/ui/useStableCallback'

/** The same for the drawer's life. */
export interface DrawerWays {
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

export function useDrawerWays(docked: boolean): DrawerWays {
  const actions = useOptionalDrawerActions()
  const host = docked ? null : actions
  const pathname = usePathname()
  const path = useStableCallback(() => pathname)
  // What stands beside the content stays, but the tab bar's menu may lie over the page.
  const close = useStableCallback(() => {
    dismissSearchKeyboard()
    if (host) host.close()
    else ledAway.notify()
  })
  const visit = useStableCallback((push: () => void) => {
    if (host) {
      dismissSearchKeyboard()
      host.closeThen(push)
    } else {
      close()
      push()
    }
  })
  // Beside the drawer there may be a form. It never lies over one.
  const leave = useStableCallback(async (navigate: () => void) => {
    if (host || (await mayDiscard(isWrittenAt(pathname)))) visit(navigate)
  })
  const closable = host !== null
  return useMemo(() => ({ closable, path, close, leave, visit }), [closable, path, close, leave, visit])
}

const ROW_OF_ADDRESS = [
  ['/tarnbot/', 'tarnbot:'],
  ['/tarnbot-room/', 'room:'],
] as const

/** The key of the row that stands for an address's conversation. */
export function rowKeyOf(path: string): string | undefined {
  const chat = extractChatTarget(path)
  if (chat) return `chat:${chat.sessionId}`
  const [place, kind] = ROW_OF_ADDRESS.find(([start]) => path.startsWith(start)) ?? []
  return place && kind + decoded(path.slice(place.length).split('/')[0] ?? '')
}
