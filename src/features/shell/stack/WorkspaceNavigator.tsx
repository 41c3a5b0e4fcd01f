// The navigation stack with all screens of the workspace, and how each one is presented. A route such as "settings"
// includes all pages below it.
import { Stack } from 'expo-router'
import { createContext, memo, type ReactElement, use } from 'react'
import { Platform } from 'react-native'
import { SafeAreaInsetsContext } from 'react-native-safe-area-context'
import { ErrorBoundary } from '@/ui/faults/ErrorBoundary'
import { ErrorPage } from '@/ui/faults/ScreenErrorBoundary'
import { PageWithConnectionNotice } from '@/ui/navigation/PageWithConnectionNotice'
import { WindowInsetsContext } from '../drawer/contentPane'
import { SessionScreen } from '../frame/screenChrome'
import { KeepAlivePage } from './keepAlive'
import { keepPagesAliveRouter } from './keepPagesAliveRouter'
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

/**
 * Routes whose header is drawn by this stack. Other routes use the frame's header or a nested stack, or fill the
 * window.
 */
const ROUTES_WITH_STACK_HEADER = new Set(
  Array.from(PRESENTATIONS).flatMap(([route, presentation]) =>
    presentation === 'code' ||
    presentation === 'changes' ||
    presentation === 'page' ||
    presentation === 'tabWithHeader'
      ? [route]
      : [],
  ),
)

/**
 * On iOS, these presentations cover the whole window instead of the content pane. They need padding for the safe area
 * at the sides.
 */
const PRESENTATIONS_WITH_SIDE_PADDING = new Set<ScreenPresentation>(
  Platform.OS === 'ios' ? ['modal', 'page', 'code', 'changes', 'window'] : [],
)

const NO_SIDE_INSETS = { left: 0, right: 0 }

/** Options of chats and of all routes that aren't listed above. */
const DEFAULT_OPTIONS = { headerShown: false, animation: 'none' } as const

/**
 * On iOS, these routes cover the whole window and handle the safe area themselves. They need the insets of the window,
 * not those of the content pane.
 */
const ROUTES_WITH_WINDOW_INSETS = new Set(Platform.OS === 'ios' ? ['viewer', 'remote-screen'] : [])

function WithWindowInsets({ children }: { children: ReactElement }) {
  const paneInsets = use(SafeAreaInsetsContext)
  return (
    <SafeAreaInsetsContext value={use(WindowInsetsContext) ?? paneInsets}>{children}</SafeAreaInsetsContext>
  )
}

/**
 * True while the user is being taken to the home page after a change of workspace. Pages of the previous workspace
 * aren't rendered in the new one.
 */
export const IsSwitchingWorkspaceContext = createContext(false)

function HiddenWhileSwitching({ children }: { children: ReactElement }) {
  return use(IsSwitchingWorkspaceContext) ? null : children
}

/** If a screen fails to render, the frame keeps its header, so that the user can still get to other chats. */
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
          <PageWithConnectionNotice>{children}</PageWithConnectionNotice>
        ) : ROUTES_WITH_WINDOW_INSETS.has(route.name) ? (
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
    const options = { ...DEFAULT_OPTIONS, ...screens[presentation] }
    if (left + right === 0 || !PRESENTATIONS_WITH_SIDE_PADDING.has(presentation)) return options
    return { ...options, contentStyle: [options.contentStyle, { paddingLeft: left, paddingRight: right }] }
  }
  // Don't list the screens as `<Stack.Screen>` children: their order would differ from the router's own, and the router
  // would start with an extra update to correct it.
  return (
    <Stack screenOptions={optionsOf} screenLayout={renderScreen} UNSTABLE_router={keepPagesAliveRouter} />
  )
})
