// Plays one video or sound of the computer, with the platform's own controls.
import { useVideoPlayer, type VideoPlayer, type VideoPlayerStatus, VideoView } from 'expo-video'
import { type RefObject, useEffect, useRef, useState } from 'react'
import { ActivityIndicator, View } from 'react-native'
import { useRetryOnReconnect } from '@/features/connection/useRetryOnReconnect'
import { useT } from '@/i18n'
import type { UriSource } from '@/tarn/media/computerUrls'
import { isAppActive, onAppActiveChange } from '@/ui/activity/appActive'
import { AppText } from '@/ui/text/AppText'
import { radii, space, themedStyles } from '@/ui/theme/theme'
import { FileBadge } from './FileBadge'
import { MEDIA_OVERLAY_COLOR, PlaybackErrorBanner } from './PlaybackErrorBanner'

/** A shorter wait is none. */
const BUFFERING_DELAY_MS = 400

interface MediaPlayerProps {
  source: UriSource
  audio: boolean
  /** Default false. */
  autoPlay?: boolean
  /** Offered when the media can't be played here. */
  onOpenInSystem?: () => void
}

/** Another try begins with a player of its own: one that failed may never say so again. */
export function MediaPlayer({ autoPlay = false, ...props }: MediaPlayerProps) {
  const [{ tries, plays }, setTry] = useState({ tries: 0, plays: autoPlay })
  const retry = (plays: boolean) => setTry({ tries: tries + 1, plays })
  return <Player key={tries} {...props} autoPlay={plays} onRetry={retry} />
}

interface PlayerProps extends MediaPlayerProps {
  autoPlay: boolean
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
  usePauseInBackground(player)
  // Who waited for the computer may have put the phone away: nothing begins to sound by itself.
  useRetryOnReconnect(state === 'failed', () => onRetry(false))
  return (
    <View style={[styles.whole, audio && styles.audio]}>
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

/** A browser can have given up before the player began to listen to it. */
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
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    let shouldStart = autoPlay
    const onStatus = (status: VideoPlayerStatus) => {
      clearTimeout(timer)
      // Browsers call it a fault to play what isn't there yet.
      if (shouldStart && status === 'readyToPlay') {
        shouldStart = false
        if (isAppActive()) player.play()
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

/** Nothing plays on behind another app, or goes on by itself afterwards. */
function usePauseInBackground(player: VideoPlayer): void {
  useEffect(
    () =>
      onAppActiveChange(() => {
        try {
          player.pause()
        } catch {
          // The platform has let go of it already.
        }
      }),
    [player],
  )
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
  whole: { flex: 1, alignSelf: 'stretch' },
  audio: { alignItems: 'center', justifyContent: 'center', gap: space.xl },
  // A browser's picture is never lower than the video unless it may be.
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
