// Plays one video of the gallery over the whole screen.
import { useState } from 'react'
import { ActivityIndicator, Platform, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { useT } from '@/i18n'
import Animated from '@/platform/motion'
import { StatusBar } from '@/platform/systemBars'
import { jobToMediaFile } from '@/tarn/media/jobFiles'
import type { MediaJob } from '@/tarn/media/jobs'
import { type MediaClient, mediaJobPreviewUrl, mediaSourceAt } from '@/tarn/media/mediaClient'
import { tell } from '@/ui/dialogs/dialogQueue'
import { CircleButton } from '@/ui/glass/CircleButton'
import { LeaveButton } from '@/ui/navigation/LeaveButton'
import { ModalWindow } from '@/ui/sheets/ModalWindow'
import { AppText } from '@/ui/text/AppText'
import { sizes, space, VIEWER_COLORS } from '@/ui/theme/theme'
import { useOneAtATime } from '@/ui/useOneAtATime'
import { MediaPlayer } from '../LaterPlayer'
import { MediaFailed } from '../MediaFailed'
import { shareSource } from '../openInSystem'
import { useResolvedUriSource } from '../useMediaSource'

/**
 * `onClose` is called by the leave button as well as by the window's own close request. The
 * component never hides itself, so the parent has to stop rendering it.
 */
interface VideoWindowProps {
  client: MediaClient
  job: MediaJob
  onClose: () => void
}

export function VideoWindow({ client, job, onClose }: VideoWindowProps) {
  const t = useT()
  const { top, bottom } = useSafeAreaInsets()
  const { busy, run } = useOneAtATime()
  // Counts the retries. The number itself has no meaning: it is passed to `useResolvedUriSource`,
  // so that a press on retry gives the hook a changed argument.
  const [tries, setTries] = useState(0)
  // `||` rather than `??`, so that an empty prompt also gets the general title.
  const title = job.prompt || t('Video')
  const address = mediaSourceAt(client, mediaJobPreviewUrl(client, job))
  // A browser's player can't send the credential, so there the video comes whole before it plays.
  const copy = useResolvedUriSource(Platform.OS === 'web' ? address : null, tries)
  // Outside the browser the hook is given null, and the player loads from `address` itself.
  const source = Platform.OS === 'web' ? copy.source : address
  // Shares from `address`, not from the copy, so it also works while the copy is loading or after
  // it has failed. `shareSource` returns false when the user closes the share sheet, so that isn't
  // treated as a failure. The header button, the player and the failure view all use this
  // function.
  const share = () =>
    run(
      () => tell(t("Couldn't share the video"), t("Couldn't open the file")),
      () => shareSource(address, jobToMediaFile(job)),
    )
  // Used for both waits, first for the browser's copy and then for the player, so the picture
  // doesn't change between them.
  const waiting = <ActivityIndicator color={VIEWER_COLORS.content} style={{ flex: 1 }} />
  // An error of the copy is checked first, then whether there is a source. With neither, the
  // spinner stays. The header is outside this choice, so the user can leave or share in each
  // state.
  return (
    <ModalWindow label={title} onRequestClose={onClose}>
      <StatusBar style="light" />
      <Animated.View style={[WHOLE, FADE_IN, { paddingTop: top, paddingBottom: bottom }]}>
        <View style={HEADER}>
          <LeaveButton light onPress={onClose} />
          <AppText variant="uiMedium" numberOfLines={1} style={TITLE}>
            {title}
          </AppText>
          <CircleButton light icon="share" label={t('Open in…')} disabled={busy} onPress={share} />
        </View>
        {copy.error === null ? (
          source ? (
            <MediaPlayer source={source} audio={false} onOpenInSystem={share} whileLoading={waiting} />
          ) : (
            waiting
          )
        ) : (
          <View style={{ flex: 1 }}>
            <MediaFailed onRetry={() => setTries(tries + 1)} onOpenInSystem={share} />
          </View>
        )}
      </Animated.View>
    </ModalWindow>
  )
}

const FADE_IN = {
  animationName: { from: { opacity: 0 }, to: { opacity: 1 } },
  animationDuration: 200,
} as const

/**
 * The safe area padding is added in the component, because the insets are known only while
 * rendering. The background still reaches the screen's edges.
 */
const WHOLE = { flex: 1, backgroundColor: VIEWER_COLORS.background } as const

const HEADER = {
  flexDirection: 'row',
  alignItems: 'center',
  gap: space.lg,
  paddingHorizontal: sizes.screenPadding,
  paddingVertical: space.md,
} as const

/**
 * Takes the width between the two buttons. As the text is limited to one line, a long prompt is
 * cut off and doesn't push the share button away.
 */
const TITLE = { flex: 1, textAlign: 'center', color: VIEWER_COLORS.content } as const
