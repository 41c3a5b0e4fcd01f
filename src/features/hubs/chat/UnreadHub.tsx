// In place of a hub's chat as long as nothing is known of the hub, and once it is gone.
import { useRouter } from 'expo-router'
import { useConnectionBelow } from '@/features/connection/ConnectionBand'
import { useConnected } from '@/features/connection/useConnection'
import { useWhyMissing } from '@/features/connection/useConnectionLine'
import { useDrawerSwipe } from '@/features/shell/drawer/drawerActions'
import { SessionScreen } from '@/features/shell/frame/screenChrome'
import { TranscriptLoading } from '@/features/transcript/list/TranscriptLoading'
import { useT } from '@/i18n'
import { PillButton } from '@/ui/forms/PillButton'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { PlainPage } from '@/ui/navigation/PlainPage'
import { useOneAtATime } from '@/ui/useOneAtATime'
import type { Hub } from '../useHub'

/**
 * Stands in for the chat with a notice or a loading transcript, depending on the state in `hub`. A
 * hub that is gone wins over any error, because trying again can't bring it back, so that page
 * leads to the list of hubs instead. The loading state is what remains when there is neither a
 * reason nor an overview.
 */
export function UnreadHub({ hub, title }: { hub: Hub; title?: string }) {
  const t = useT()
  const router = useRouter()
  // Decides only whether the retry button appears. The notice itself stays without a connection.
  const connected = useConnected()
  const { busy, run } = useOneAtATime()
  useDrawerSwipe()
  const { overview, error, isGone, refresh } = hub
  // An overview without a reason still leads to the notice, then without detail: something was
  // read, yet this page is shown in place of the chat.
  const reason = useWhyMissing(false, error)
  return (
    <SessionScreen
      {...useConnectionBelow()}
      leading={{ icon: 'back', label: t('Back'), onPress: leaveScreen }}
      title={title}
    >
      {isGone ? (
        <PlainPage title={t('This project is no longer on your computer.')}>
          <PillButton
            tall
            look="strong"
            label={t('Projects (coordinated)')}
            onPress={() => router.replace('/hubs')}
          />
        </PlainPage>
      ) : reason || overview ? (
        <PlainPage title={t('Couldn’t open this project')} detail={reason ?? undefined}>
          {connected && (
            <PillButton
              tall
              look="strong"
              label={t('Try again')}
              busy={busy}
              onPress={() => void run(t('Couldn’t open this project'), refresh)}
            />
          )}
        </PlainPage>
      ) : (
        <TranscriptLoading />
      )}
    </SessionScreen>
  )
}
