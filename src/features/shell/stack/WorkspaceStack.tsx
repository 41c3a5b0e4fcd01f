// Every screen of the workspace, and how it is presented. A folder's name stands for all of its pages.
import { Stack } from 'expo-router'
import { memo, type ReactElement } from 'react'
import { Boundary } from '@/ui/faults/Boundary'
import { FaultPage } from '@/ui/faults/ScreenBoundary'
import { UnderHeader } from '@/ui/navigation/UnderHeader'
import { SessionScreen } from '../frame/screenChrome'
import { WaitingPage } from './pageAhead'
import { type ScreenPresentation, useNavigationLook } from './screenOptions'
import { waitingPages } from './waitingPages'

const PRESENTED = new Map<string, ScreenPresentation>([
  ['index', 'tab'],
  ['tarnbots', 'tab'],
  ['computer', 'tab'],
  ['space', 'tab'],
  ['file', 'code'],
  ['document', 'code'],
  ['diff', 'code'],
  ['viewer', 'viewer'],
  ['hubs', 'tab'],
  ['projects', 'tab'],
  ['settings', 'tab'],
  ['automations', 'modal'],
  ['tasks', 'tab'],
  ['apps', 'tab'],
  ['tarnbot-new', 'page'],
  ['tarnbot-room-new', 'page'],
  ['customize', 'page'],
  ['images', 'tabWithHeader'],
  ['space/[pageId]', 'page'],
  ['remote-screen', 'viewer'],
  ['preview', 'window'],
  ['tarnbot-profile/[tarnbotId]', 'sheet'],
  ['models', 'sheet'],
  ['changes', 'changes'],
  ['files', 'changes'],
])

/** The others have theirs drawn by the frame or by a stack of their own, and pictures fill the window. */
const HAS_OWN_HEADER = new Set(
  Array.from(PRESENTED).flatMap(([route, look]) =>
    look === 'code' || look === 'changes' || look === 'page' || look === 'tabWithHeader' ? [route] : [],
  ),
)

/** Chats, and whatever is not listed, are shown with these alone. */
const DEFAULTS = { headerShown: false, animation: 'none' } as const

/** A screen that can't be drawn leaves the frame's header, and with it the way to the other chats. */
const inBoundary = ({ route, children }: { route: { name: string }; children: ReactElement }) => (
  <Boundary
    instead={retry => (
      <SessionScreen>
        <FaultPage onRetry={retry} />
      </SessionScreen>
    )}
  >
    <WaitingPage name={route.name}>
      {HAS_OWN_HEADER.has(route.name) ? <UnderHeader>{children}</UnderHeader> : children}
    </WaitingPage>
  </Boundary>
)

export const WorkspaceStack = memo(function WorkspaceStack() {
  const { screens } = useNavigationLook()
  const optionsOf = ({ route: { name } }: { route: { name: string } }) => {
    const presentation = PRESENTED.get(name)
    return presentation ? { ...DEFAULTS, ...screens[presentation] } : DEFAULTS
  }
  // Screens named one by one stand in another order than the router's own, and it would begin by putting them right.
  return <Stack screenOptions={optionsOf} screenLayout={inBoundary} UNSTABLE_router={waitingPages} />
})
