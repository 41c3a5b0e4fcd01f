// Plays a video or audio file from the computer, with the platform's own controls.
import { useNavigation } from 'expo-router'
import { useVideoPlayer, type VideoPlayer, type VideoPlayerStatus, VideoView } from 'expo-video'
import { type RefObject, useEffect, useEffectEvent, useRef, useState } from 'react'
import { ActivityIndicator, View } from 'react-native'
import { useRetryDownloadOnReconnect } from '@/features/connection/useRetryOnReconnect'
import { useT } from '@/i18n'
import type { UriSource } from '@/tarn/media/computerUrls'
import { isAppActive, onAppActiveChange } from '@/ui/activity/appActive'
import { AppText } from '@/ui/text/AppText'
import { radii, space, themedStyles } from '@/ui/theme/theme'
import { FileBadge } from './FileBadge'
import { MEDIA_OVERLAY_COLOR, PlaybackErrorBanner } from './PlaybackErrorBanner'

/** Waits that are shorter than this don't show "Buffering…". */
const BUFFERING_DELAY_MS = 400

interface MediaPlayerProps {
  source: UriSource
  audio: boolean
  /** Default false. */
  autoPlay?: boolean
  /** Called when the media can't be played here and the user wants to open it in another app. */
  onOpenInSystem?: () => void
  /**
   * Called instead of trying the same source again, so that the caller can load a new one. `plays` says whether the media
   * should then start by itself. Not called for a copy in the browser, which would be downloaded again.
   */
  onRetry?: (plays: boolean) => void
}

/** Creates a new player for each attempt, because a player that has failed may not report the next failure. */
export function MediaPlayer({ autoPlay = false, onRetry, ...props }: MediaPlayerProps) {
  const [{ tries, plays }, setTry] = useState({ tries: 0, plays: autoPlay })
  const retry = (plays: boolean) => setTry({ tries: tries + 1, plays })
  const isCopy = props.source.uri.startsWith('blob:')
  return <Player key={tries} {...props} autoPlay={plays} onRetry={(!isCopy && onRetry) || retry} />
}

interface PlayerProps extends MediaPlayerProps {
  autoPlay: boolean
  /** `plays` says whether the new player starts by itself. */
  onRetry: (plays: boolean) => void
}

function Player({ source, audio, autoPlay, onRetry, onOpenInSystem }: PlayerProps) {
  const styles = useStyles()
  const { uri, headers } = source
  const hasHeaders = Object.keys(headers).length > 0
  const player = useVideoPlayer(hasHeaders ? { uri, headers: { ...headers } } : uri, created => {
    created.loop = false
  })
  const view = useRef<VideoView>(null)
  const state = usePlayerState(player, view, autoPlay)
  usePauseWhenHidden(player)
  // Don't start playing after a reconnect, because the user may have put the phone away in the meantime.
  useRetryDownloadOnReconnect(state === 'failed', () => onRetry(false))
  return (
    <View style={[styles.player, audio && styles.audio]}>
      {audio && <FileBadge kind="audio" size={96} />}
      <VideoView
        ref={view}
        player={player}
        nativeControls
        contentFit="contain"
        fullscreenOptions={{ enable: !audio }}
        style={audio ? styles.strip : styles.video}
      />
      {state === 'buffering' && <BufferingNotice />}
      {state === 'failed' && (
        <PlaybackErrorBanner onRetry={() => onRetry(true)} onOpenInSystem={onOpenInSystem} />
      )}
    </View>
  )
}

type PlayerState = 'fine' | 'buffering' | 'failed'

/** Returns whether the media element already has an error. Browsers may report it before the player listens. */
function hasElementError(view: VideoView | null): boolean {
  const element = view?.nativeRef.current as { error?: unknown } | null | undefined
  return Boolean(element?.error)
}

function usePlayerState(
  player: VideoPlayer,
  view: RefObject<VideoView | null>,
  autoPlay: boolean,
): PlayerState {
  const [state, setState] = useState<PlayerState>('fine')
  const page = useNavigation()
  const isVisible = useEffectEvent(() => isAppActive() && page.isFocused())
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    let shouldStart = autoPlay
    const onStatus = (status: VideoPlayerStatus) => {
      clearTimeout(timer)
      // Browsers report an error if `play` is called before the media is ready.
      if (shouldStart && status === 'readyToPlay') {
        shouldStart = false
        if (isVisible()) player.play()
      }
      if (status === 'loading') timer = setTimeout(() => setState('buffering'), BUFFERING_DELAY_MS)
      else setState(status === 'error' ? 'failed' : 'fine')
    }
    onStatus(hasElementError(view.current) ? 'error' : player.status)
    const subscription = player.addListener('statusChange', ({ status }) => onStatus(status))
    return () => {
      clearTimeout(timer)
      subscription.remove()
    }
  }, [player, view, autoPlay])
  return state
}

/** Pauses when the user opens another page or leaves the app. Playback doesn't resume automatically. */
function usePauseWhenHidden(player: VideoPlayer): void {
  const page = useNavigation()
  useEffect(() => {
    const pause = () => {
      try {
        player.pause()
      } catch {
        // The platform has already released the player.
      }
    }
    const stops = [onAppActiveChange(pause), page.addListener('blur', pause)]
    return () => {
      for (const stop of stops) stop()
    }
  }, [player, page])
}

function BufferingNotice() {
  const t = useT()
  const styles = useStyles()
  return (
    <View style={styles.over}>
      <View style={styles.pill}>
        <ActivityIndicator color="#ffffff" />
        <AppText variant="secondary" tone="onColor">
          {t('Buffering…')}
        </AppText>
      </View>
    </View>
  )
}

const useStyles = themedStyles(() => ({
  player: { flex: 1, alignSelf: 'stretch' },
  audio: { alignItems: 'center', justifyContent: 'center', gap: space.xl },
  // Without `minHeight: 0`, browsers never make the player smaller than the height of the video.
  video: { flex: 1, minHeight: 0 },
  strip: { alignSelf: 'stretch', height: 64, marginHorizontal: 16 },
  over: {
    position: 'absolute',
    inset: 0,
    alignItems: 'center',
    justifyContent: 'center',
    pointerEvents: 'none',
  },
  pill: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.md,
    paddingVertical: space.md,
    paddingHorizontal: space.xl,
    borderRadius: radii.pill,
    backgroundColor: MEDIA_OVERLAY_COLOR,
  },
}))
