// The workspace's side drawer. Leads to the app's main pages, to the projects with their chats, and to all other chats.
import { usePathname } from 'expo-router'
import { startTransition, useEffect, useState } from 'react'
import { useDrawerOpen } from '@/features/shell/drawer/drawerActions'
import { AnimationsPaused } from '@/ui/activity/twoFrameAnimation'
import { DrawerBody } from './drawer/DrawerBody'
import type { SpacePageSummary } from './drawer/drawerItems'
import { useDrawerNavigation } from './drawer/useDrawerNavigation'

const NO_PAGES: readonly SpacePageSummary[] = []

interface WorkspaceDrawerProps {
  /** The drawer is always open next to the content. */
  pinned?: boolean
  /**
   * Pages in Space, the computer's collection of pages, outputs and files. The drawer lists the pinned ones. Currently,
   * the app never passes any.
   */
  spacePages?: readonly SpacePageSummary[]
}

export function WorkspaceDrawer({ pinned = false, spacePages = NO_PAGES }: WorkspaceDrawerProps) {
  const open = useDrawerOpen() || pinned
  const path = usePathname()
  const delayedPath = useDelayedValue(path)
  const navigation = useDrawerNavigation(pinned)
  return (
    <AnimationsPaused value={!open}>
      <DrawerBody
        open={open}
        path={open ? path : delayedPath}
        navigation={navigation}
        spacePages={spacePages}
      />
    </AnimationsPaused>
  )
}

/**
 * Delay before a closed drawer is updated after a page change, so that the update doesn't slow down the opening of a
 * chat.
 */
const CLOSED_UPDATE_DELAY_MS = 500

function useDelayedValue<Value>(value: Value): Value {
  const [delayedValue, setDelayedValue] = useState(value)
  useEffect(() => {
    const timer = setTimeout(() => startTransition(() => setDelayedValue(value)), CLOSED_UPDATE_DELAY_MS)
    return () => clearTimeout(timer)
  }, [value])
  return delayedValue
}
