// Plays a video from the gallery in full screen.
import { useState } from 'react'
import { ActivityIndicator, Platform, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { useT } from '@/i18n'
import Animated from '@/platform/motion'
import { StatusBar } from '@/platform/systemBars'
import { jobToMediaFile } from '@/tarn/media/jobFiles'
import { authorizeMediaServiceUri, type MediaClient, mediaJobPreviewUrl } from '@/tarn/media/mediaClient'
import type { MediaJob } from '@/tarn/media/mediaGenerationShapes'
import { tell } from '@/ui/dialogs/dialogQueue'
import { CircleButton } from '@/ui/glass/CircleButton'
import { BackOrCloseButton } from '@/ui/navigation/BackOrCloseButton'
import { ModalWindow } from '@/ui/sheets/ModalWindow'
import { AppText } from '@/ui/text/AppText'
import { sizes, space, VIEWER_COLORS } from '@/ui/theme/theme'
import { useOneAtATime } from '@/ui/useOneAtATime'
import { MediaPlayer } from '../LazyMediaPlayer'
import { shareSource } from '../openInSystem'
import { PlaybackErrorBanner } from '../PlaybackErrorBanner'
import { useResolvedUriSource } from '../useMediaSource'

interface FullScreenVideoProps {
  /**
   * Used for the preview URL as well as for the authorization, so both refer to the same media
   * service.
   */
  client: MediaClient
  /** The media service's job that created the video. */
  job: MediaJob
  onClose: () => void
}

export function FullScreenVideo({ client, job, onClose }: FullScreenVideoProps) {
  const t = useT()
  const { top, bottom } = useSafeAreaInsets()
  // While a share is running, `busy` disables the button in the header.
  const { busy, run } = useOneAtATime()
  // Raised by the retry button of the error banner. The download hook gets the new number and
  // requests the video again.
  const [attempt, setAttempt] = useState(0)
  // An empty prompt also falls back to the word for a video, because `||` is used. The title
  // doubles as the label of the window.
  const title = job.prompt || t('Video')
  const remoteSource = authorizeMediaServiceUri(client, mediaJobPreviewUrl(client, job))
  // Players in browsers can't send the credential, so on the web the complete video is downloaded first.
  const download = useResolvedUriSource(Platform.OS === 'web' ? remoteSource : null, attempt)
  // On the web this stays null until the download has finished, and the spinner is shown instead
  // of the player.
  const source = Platform.OS === 'web' ? download.source : remoteSource
  // The first function tells the user that sharing failed, the second does the work. It shares the
  // remote source and not the downloaded one, so the button in the error banner doesn't depend on
  // a download that has just failed.
  const share = () =>
    run(
      () => tell(t("Couldn't share the video"), t("Couldn't open the file")),
      () => shareSource(remoteSource, jobToMediaFile(job)),
    )
  // One element for two phases: before there is a source, and while the player loads it. The user
  // sees the same spinner throughout.
  const spinner = <ActivityIndicator color={VIEWER_COLORS.content} style={{ flex: 1 }} />
  return (
    <ModalWindow label={title} onRequestClose={onClose}>
      <StatusBar style="light" />
      <Animated.View style={[CONTAINER_STYLE, FADE_IN, { paddingTop: top, paddingBottom: bottom }]}>
        <View style={HEADER_STYLE}>
          <BackOrCloseButton light onPress={onClose} />
          <AppText variant="uiMedium" numberOfLines={1} style={TITLE_STYLE}>
            {title}
          </AppText>
          <CircleButton light icon="share" label={t('Open in…')} disabled={busy} onPress={share} />
        </View>
        {download.error === null ? (
          source ? (
            <MediaPlayer source={source} audio={false} onOpenInSystem={share} whileLoading={spinner} />
          ) : (
            spinner
          )
        ) : (
          <View style={{ flex: 1 }}>
            <PlaybackErrorBanner onRetry={() => setAttempt(attempt + 1)} onOpenInSystem={share} />
          </View>
        )}
      </Animated.View>
    </ModalWindow>
  )
}

/**
 * Applied to the container that also has the background color, so the background and its content
 * fade in together within 200 ms.
 */
const FADE_IN = {
  animationName: { from: { opacity: 0 }, to: { opacity: 1 } },
  animationDuration: 200,
} as const

const CONTAINER_STYLE = { flex: 1, backgroundColor: VIEWER_COLORS.background } as const

const HEADER_STYLE = {
  flexDirection: 'row',
  alignItems: 'center',
  gap: space.lg,
  paddingHorizontal: sizes.screenPadding,
  paddingVertical: space.md,
} as const

/**
 * Takes all the width between the two buttons, so a long prompt is cut to one line and doesn't
 * push them out.
 */
const TITLE_STYLE = { flex: 1, textAlign: 'center', color: VIEWER_COLORS.content } as const
