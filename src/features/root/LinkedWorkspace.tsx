// The workspace of a paired phone: drawer, frame and screens. It stays mounted while screens come and go.
import { useWindowDimensions } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { ConnectionBannerProvider } from '@/features/connection/ConnectionBanner'
import { frameTabBar } from '@/features/navigation/tabBar/TabBar'
import { WorkspaceDrawer } from '@/features/navigation/WorkspaceDrawer'
import { PINNED_DRAWER_BREAKPOINT, WorkspaceLayout } from '@/features/navigation/WorkspaceLayout'
import { ComputerOverviewPrefetcher } from '@/features/remote/hub/ComputerOverviewPrefetcher'
import { DrawerHost } from '@/features/shell/drawer/DrawerHost'
import { CanOpenDrawerContext } from '@/features/shell/drawer/drawerActions'
import { PageVisitTracker } from '@/features/shell/PageVisitTracker'
import { usePostFirstPaint } from '@/features/shell/stack/usePostFirstPaint'
import { WorkspaceStackNavigator } from '@/features/shell/stack/WorkspaceNavigator'
import { Timed } from '@/ui/activity/Timed'
import { ErrorBoundary } from '@/ui/faults/ErrorBoundary'
import { lazyComponent } from '@/ui/lazyComponent'
import { SessionFrame } from './frame/SessionFrame'
import { MarkdownImageRendererProvider } from './MarkdownImageRendererProvider'
import { SpacePrefetcher } from './SpacePrefetcher'

/**
 * The loader functions of these three components hold the only imports of their modules here, so
 * this file doesn't pull in the notification and stop notice code when it is itself loaded.
 * `LinkedWorkspace` also holds back their elements until after the first paint.
 */
const SessionNotifications = lazyComponent(
  async () => (await import('@/features/notifications/SessionNotifications')).SessionNotifications,
)
const TarnbotNotifications = lazyComponent(
  async () => (await import('@/features/tarnbots/TarnbotNotifications')).TarnbotNotifications,
)
const StopNotice = lazyComponent(
  async () =>
    (await import('@/features/stopping/UnconfirmedStopRequestsBanner')).UnconfirmedStopRequestsBanner,
)

export function LinkedWorkspace() {
  // While this is false, the prefetchers, notifications and stop notice aren't mounted at all, so
  // none of their effects compete with the first frame.
  const painted = usePostFirstPaint()
  const window = useWindowDimensions()
  const { left, right } = useSafeAreaInsets()
  // The safe area insets don't count as usable width. A window 1000 wide with insets of 40 on both
  // sides is compared as 920. The result is used twice and must agree: `DrawerHost` gets a drawer
  // only when none is pinned, and the context tells the header whether a menu button has something
  // to open.
  const hasPinnedDrawer = window.width - left - right >= PINNED_DRAWER_BREAKPOINT
  // The boundary keeps a render error in the four background helpers away from the frame and the
  // screens. `StopNotice` stands outside it, so such an error doesn't remove the notice.
  return (
    <MarkdownImageRendererProvider>
      <PageVisitTracker />
      {painted && (
        <ErrorBoundary>
          <SpacePrefetcher />
          <SessionNotifications />
          <TarnbotNotifications />
          <ComputerOverviewPrefetcher />
        </ErrorBoundary>
      )}
      <WorkspaceLayout>
        <DrawerHost drawer={hasPinnedDrawer ? undefined : <WorkspaceDrawer />}>
          <Timed id="persistent frame">
            <CanOpenDrawerContext value={!hasPinnedDrawer}>
              <ConnectionBannerProvider>
                <SessionFrame footer={frameTabBar}>
                  <WorkspaceStackNavigator />
                </SessionFrame>
              </ConnectionBannerProvider>
            </CanOpenDrawerContext>
          </Timed>
        </DrawerHost>
      </WorkspaceLayout>
      {painted && <StopNotice />}
    </MarkdownImageRendererProvider>
  )
}
