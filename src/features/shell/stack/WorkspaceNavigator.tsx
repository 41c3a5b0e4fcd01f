// Every screen of the workspace, and how it is presented. A folder's name stands for all of its pages.
import { Stack } from 'expo-router'
import { createContext, memo, type ReactElement, use } from 'react'
import { Platform } from 'react-native'
import { SafeAreaInsetsContext } from 'react-native-safe-area-context'
import { ErrorBoundary } from '@/ui/faults/ErrorBoundary'
import { ErrorPage } from '@/ui/faults/ScreenErrorBoundary'
import { WithPageNotice } from '@/ui/navigation/WithPageNotice'
import { WindowInsetsContext } from '../drawer/contentPane'
import { SessionScreen } from '../frame/screenChrome'
import { KeepAlivePage } from './keepAlive'
import { keepAliveRouter } from './keepAliveRouter'
import { type ScreenPresentation, useNavigationLook } from './screenOptions'

const PRESENTATIONS = new Map<string, ScreenPresentation>([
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
const ROUTES_WITH_STACK_HEADER = new Set(
  Array.from(PRESENTATIONS).flatMap(([route, look]) =>
    look === 'code' || look === 'changes' || look === 'page' || look === 'tabWithHeader' ? [route] : [],
  ),
)

/** iPhones show these over the whole window, and not between its sides as the pages below. */
const FULL_WINDOW_PRESENTATIONS = new Set<ScreenPresentation>(
  Platform.OS === 'ios' ? ['modal', 'page', 'code', 'changes', 'window'] : [],
)

const NO_SIDE_INSETS = { left: 0, right: 0 }

/** Chats, and whatever is not listed, are shown with these alone. */
const DEFAULT_OPTIONS = { headerShown: false, animation: 'none' } as const

/** iPhones show these over the pane, which keeps its sides: they keep off the edges by themselves. */
const FULL_WINDOW_ROUTES = new Set(Platform.OS === 'ios' ? ['viewer', 'remote-screen'] : [])

function WithWindowInsets({ children }: { children: ReactElement }) {
  const paneInsets = use(SafeAreaInsetsContext)
  return (
    <SafeAreaInsetsContext value={use(WindowInsetsContext) ?? paneInsets}>{children}</SafeAreaInsetsContext>
  )
}

/** While the user is led home into another workspace, no page of the earlier one is built in it. */
export const IsSwitchingWorkspaceContext = createContext(false)

function HiddenWhileSwitching({ children }: { children: ReactElement }) {
  return use(IsSwitchingWorkspaceContext) ? null : children
}

/** A screen that can't be drawn leaves the frame's header, and with it the way to the other chats. */
const renderScreen = ({ route, children }: { route: { name: string }; children: ReactElement }) => (
  <ErrorBoundary
    fallback={retry => (
      <SessionScreen>
        <ErrorPage onRetry={retry} />
      </SessionScreen>
    )}
  >
    <HiddenWhileSwitching>
      <KeepAlivePage name={route.name}>
        {ROUTES_WITH_STACK_HEADER.has(route.name) ? (
          <WithPageNotice>{children}</WithPageNotice>
        ) : FULL_WINDOW_ROUTES.has(route.name) ? (
          <WithWindowInsets>{children}</WithWindowInsets>
        ) : (
          children
        )}
      </KeepAlivePage>
    </HiddenWhileSwitching>
  </ErrorBoundary>
)

export const WorkspaceStackNavigator = memo(function WorkspaceStack() {
  const { screens } = useNavigationLook()
  const { left, right } = use(WindowInsetsContext) ?? NO_SIDE_INSETS
  const optionsOf = ({ route: { name } }: { route: { name: string } }) => {
    const presentation = PRESENTATIONS.get(name)
    if (!presentation) return DEFAULT_OPTIONS
    const look = { ...DEFAULT_OPTIONS, ...screens[presentation] }
    if (left + right === 0 || !FULL_WINDOW_PRESENTATIONS.has(presentation)) return look
    return { ...look, contentStyle: [look.contentStyle, { paddingLeft: left, paddingRight: right }] }
  }
  // Screens named one by one stand in another order than the router's own, and it would begin by putting them right.
  return <Stack screenOptions={optionsOf} screenLayout={renderScreen} UNSTABLE_router={keepAliveRouter} />
})
