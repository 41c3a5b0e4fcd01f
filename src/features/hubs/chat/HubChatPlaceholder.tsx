// Shown instead of a hub's chat while the hub is loading, if it can't be loaded or has no coordinator chat, or after it
// was deleted.
import { useRouter } from 'expo-router'
import { useConnectionBelow } from '@/features/connection/ConnectionBanner'
import { useIsComputerConnected } from '@/features/connection/useConnection'
import { useMissingContentReason } from '@/features/connection/useConnectionLine'
import { useDrawerSwipe } from '@/features/shell/drawer/drawerActions'
import { SessionScreen } from '@/features/shell/frame/screenChrome'
import { TranscriptLoading } from '@/features/transcript/list/TranscriptLoading'
import { useT } from '@/i18n'
import { PillButton } from '@/ui/forms/PillButton'
import { FullPageNotice } from '@/ui/navigation/FullPageNotice'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { useOneAtATime } from '@/ui/useOneAtATime'
import type { UseHubResult } from '../useHub'

/**
 * Picks one of three pages, and the order of the checks matters: deletion first, then failure,
 * then loading. HubChatRoute shows this only without a summary, so an overview that is present
 * here counts as a failure too: the hub has loaded, but there is no chat to open.
 */
export function HubChatPlaceholder({ hub, title }: { hub: UseHubResult; title?: string }) {
  const t = useT()
  const router = useRouter()
  const connected = useIsComputerConnected()
  // `run` gets the failure message along with the refresh, and `busy` shows on the button
  // meanwhile.
  const { busy, run } = useOneAtATime()
  useDrawerSwipe()
  const { overview, error, isDeleted, refresh } = hub
  // Null if nothing explains the missing content. With no overview either, the hub counts as still
  // loading. If only the overview is there, the notice appears without a detail line. The retry
  // button also needs a connection, since refreshing reads from the computer.
  const reason = useMissingContentReason(false, error)
  return (
    <SessionScreen
      {...useConnectionBelow()}
      leading={{ icon: 'back', label: t('Back'), onPress: leaveScreen }}
      title={title}
    >
      {isDeleted ? (
        <FullPageNotice title={t('This project is no longer on your computer.')}>
          <PillButton
            tall
            variant="strong"
            label={t('Projects (coordinated)')}
            onPress={() => router.replace('/hubs')}
          />
        </FullPageNotice>
      ) : reason || overview ? (
        <FullPageNotice title={t('Couldn’t open this project')} detail={reason ?? undefined}>
          {connected && (
            <PillButton
              tall
              variant="strong"
              label={t('Try again')}
              busy={busy}
              onPress={() => void run(t('Couldn’t open this project'), refresh)}
            />
          )}
        </FullPageNotice>
      ) : (
        <TranscriptLoading />
      )}
    </SessionScreen>
  )
}
