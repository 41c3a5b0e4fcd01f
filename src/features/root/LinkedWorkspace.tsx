// The workspace of a paired phone: drawer, frame and screens. It stays mounted while screens come and go.
import { useWindowDimensions } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { LinkNotice } from '@/features/connection/ConnectionBand'
import { frameTabBar } from '@/features/navigation/tabBar/TabBar'
import { WorkspaceDrawer } from '@/features/navigation/WorkspaceDrawer'
import { WIDE_WINDOW, WorkspaceLayout } from '@/features/navigation/WorkspaceLayout'
import { ComputerWarmUp } from '@/features/remote/hub/ComputerWarmUp'
import { DrawerHost } from '@/features/shell/drawer/DrawerHost'
import { HasDrawerContext } from '@/features/shell/drawer/drawerActions'
import { usePostFirstPaint } from '@/features/shell/stack/usePostFirstPaint'
import { WorkspaceStack } from '@/features/shell/stack/WorkspaceStack'
import { VisitWatch } from '@/features/shell/VisitWatch'
import { Timed } from '@/ui/activity/Timed'
import { Boundary } from '@/ui/faults/Boundary'
import { onFirstUse } from '@/ui/onFirstUse'
import { SessionFrame } from './frame/SessionFrame'
import { SpaceWarmer } from './SpaceWarmer'
import { TextPictures } from './TextPictures'

const SessionNotifications = onFirstUse(
  async () => (await import('@/features/notifications/SessionNotifications')).SessionNotifications,
)
const TarnbotNotifications = onFirstUse(
  async () => (await import('@/features/tarnbots/TarnbotNotifications')).TarnbotNotifications,
)
const StopNotice = onFirstUse(async () => (await import('@/features/stopping/StopNotice')).StopNotice)

export function LinkedWorkspace() {
  const painted = usePostFirstPaint()
  const window = useWindowDimensions()
  const { left, right } = useSafeAreaInsets()
  const wide = window.width - left - right >= WIDE_WINDOW
  return (
    <TextPictures>
      <VisitWatch />
      {painted && (
        <Boundary>
          <SpaceWarmer />
          <SessionNotifications />
          <TarnbotNotifications />
          <ComputerWarmUp />
        </Boundary>
      )}
      <WorkspaceLayout>
        <DrawerHost drawer={wide ? undefined : <WorkspaceDrawer />}>
          <Timed id="persistent frame">
            <HasDrawerContext value={!wide}>
              <LinkNotice>
                <SessionFrame footer={frameTabBar}>
                  <WorkspaceStack />
                </SessionFrame>
              </LinkNotice>
            </HasDrawerContext>
          </Timed>
        </DrawerHost>
      </WorkspaceLayout>
      {painted && <StopNotice />}
    </TextPictures>
  )
}
