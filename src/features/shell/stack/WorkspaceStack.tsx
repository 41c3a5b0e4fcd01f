// Every screen of the workspace, and how it is presented. A folder's name stands for all of its pages.
import { Stack } from 'expo-router'
import { createContext, memo, type ReactElement, use } from 'react'
import { Platform } from 'react-native'
import { SafeAreaInsetsContext } from 'react-native-safe-area-context'
import { Boundary } from '@/ui/faults/Boundary'
import { FaultPage } from '@/ui/faults/ScreenBoundary'
import { UnderHeader } from '@/ui/navigation/UnderHeader'
import { WindowInsets } from '../drawer/contentPane'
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

/** iPhones show these over the whole window, and not between its sides as the pages below. */
const OVER_ALL = new Set<ScreenPresentation>(
  Platform.OS === 'ios' ? ['modal', 'page', 'code', 'changes', 'window'] : [],
)

const NO_SIDES = { left: 0, right: 0 }

/** Chats, and whatever is not listed, are shown with these alone. */
const DEFAULTS = { headerShown: false, animation: 'none' } as const

/** iPhones show these over the pane, which keeps its sides: they keep off the edges by themselves. */
const FILLS_WINDOW = new Set(Platform.OS === 'ios' ? ['viewer', 'remote-screen'] : [])

function InWindow({ children }: { children: ReactElement }) {
  const around = use(SafeAreaInsetsContext)
  return <SafeAreaInsetsContext value={use(WindowInsets) ?? around}>{children}</SafeAreaInsetsContext>
}

/** While the user is led home into another workspace, no page of the earlier one is built in it. */
export const LeadsHome = createContext(false)

function OfThisWorkspace({ children }: { children: ReactElement }) {
  return use(LeadsHome) ? null : children
}

/** A screen that can't be drawn leaves the frame's header, and with it the way to the other chats. */
const inBoundary = ({ route, children }: { route: { name: string }; children: ReactElement }) => (
  <Boundary
    instead={retry => (
      <SessionScreen>
        <FaultPage onRetry={retry} />
      </SessionScreen>
    )}
  >
    <OfThisWorkspace>
      <WaitingPage name={route.name}>
        {HAS_OWN_HEADER.has(route.name) ? (
          <UnderHeader>{children}</UnderHeader>
        ) : FILLS_WINDOW.has(route.name) ? (
          <InWindow>{children}</InWindow>
        ) : (
          children
        )}
      </WaitingPage>
    </OfThisWorkspace>
  </Boundary>
)

export const WorkspaceStack = memo(function WorkspaceStack() {
  const { screens } = useNavigationLook()
  const { left, right } = use(WindowInsets) ?? NO_SIDES
  const optionsOf = ({ route: { name } }: { route: { name: string } }) => {
    const presentation = PRESENTED.get(name)
    if (!presentation) return DEFAULTS
    const look = { ...DEFAULTS, ...screens[presentation] }
    if (left + right === 0 || !OVER_ALL.has(presentation)) return look
    return { ...look, contentStyle: [look.contentStyle, { paddingLeft: left, paddingRight: right }] }
  }
  // Screens named one by one stand in another order than the router's own, and it would begin by putting them right.
  return <Stack screenOptions={optionsOf} screenLayout={inBoundary} UNSTABLE_router={waitingPages} />
})
