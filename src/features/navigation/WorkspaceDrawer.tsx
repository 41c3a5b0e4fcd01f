// The way to everything: the places, the projects with their chats, and every chat there ever was.
import { usePathname } from 'expo-router'
import { startTransition, useEffect, useState } from 'react'
import { useDrawerOpen } from '@/features/shell/drawer/drawerActions'
import { AnimationsPaused } from '@/ui/activity/animationFrameToggle'
import { DrawerBody } from './drawer/DrawerBody'
import type { DrawerSpacePage } from './drawer/drawerData'
import { useDrawerNavigation } from './drawer/useDrawerNavigation'

const NO_PAGES: readonly DrawerSpacePage[] = []

interface WorkspaceDrawerProps {
  /** It stands beside the content, always open. */
  pinned?: boolean
  /** Of the computer's space: the pinned ones are listed. */
  spacePages?: readonly DrawerSpacePage[]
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

/** Until a chat has opened, nothing unseen is drawn. */
const CLOSED_UPDATE_DELAY_MS = 500

function useDelayedValue<Value>(value: Value): Value {
  const [delayedValue, setDelayedValue] = useState(value)
  useEffect(() => {
    const timer = setTimeout(() => startTransition(() => setDelayedValue(value)), CLOSED_UPDATE_DELAY_MS)
    return () => clearTimeout(timer)
  }, [value])
  return delayedValue
}
