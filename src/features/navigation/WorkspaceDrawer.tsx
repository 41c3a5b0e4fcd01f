// The way to everything: the places, the projects with their chats, and every chat there ever was.
import { usePathname } from 'expo-router'
import { startTransition, useEffect, useState } from 'react'
import { useDrawerOpen } from '@/features/shell/drawer/drawerActions'
import { AnimationsPaused } from '@/ui/activity/frameToggle'
import { DrawerBody } from './drawer/DrawerBody'
import type { DrawerPage } from './drawer/drawerData'
import { useDrawerWays } from './drawer/useDrawerWays'

const NO_PAGES: readonly DrawerPage[] = []

interface WorkspaceDrawerProps {
  /** It stands beside the content, always open. */
  pinned?: boolean
  /** Of the computer's space: the pinned ones are listed. */
  spacePages?: readonly DrawerPage[]
}

export function WorkspaceDrawer({ pinned = false, spacePages = NO_PAGES }: WorkspaceDrawerProps) {
  const open = useDrawerOpen() || pinned
  const path = usePathname()
  const pathBefore = useLater(path)
  const ways = useDrawerWays(pinned)
  return (
    <AnimationsPaused value={!open}>
      <DrawerBody open={open} path={open ? path : pathBefore} ways={ways} spacePages={spacePages} />
    </AnimationsPaused>
  )
}

/** Until a chat has opened, nothing unseen is drawn. */
const OPENING_MS = 500

function useLater<Value>(value: Value): Value {
  const [late, setLate] = useState(value)
  useEffect(() => {
    const timer = setTimeout(() => startTransition(() => setLate(value)), OPENING_MS)
    return () => clearTimeout(timer)
  }, [value])
  return late
}
