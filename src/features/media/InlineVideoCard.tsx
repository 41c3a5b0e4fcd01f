// A video in a message. Neither the video nor its player is loaded before the user starts it.
import { use, useState } from 'react'
import { ActivityIndicator, Platform, Pressable, View } from 'react-native'
import { useIsComputerConnectedOrUnknown } from '@/features/connection/useConnection'
import { useT } from '@/i18n'
import type { FileEntry } from '@/tarn/conversation/conversationTypes'
import { fileCaption } from '@/tarn/files/fileCaption'
import type { MediaFile } from '@/tarn/files/mediaRef'
import { useAccessibilityValue } from '@/ui/accessibilityValue'
import { Icon } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { withAlpha } from '@/ui/theme/color'
import {
  centeredCircleStyle,
  panelBoxStyle,
  radii,
  sizes,
  space,
  tabularNums,
  themedStyles,
  useColors,
} from '@/ui/theme/theme'
import { FileBadge } from './FileBadge'
import { MediaPlayer } from './LazyMediaPlayer'
import { PlaybackErrorBanner } from './PlaybackErrorBanner'
import { useMediaInfo } from './useMediaInfo'
import { FileReloadKeyContext, useMediaSource } from './useMediaSource'

interface InlineVideoCardProps {
  file: FileEntry
  /** The video belongs to a message from the user. */
  own: boolean
  /** Opens the video on its own screen. */
  onPress: () => void
}

export function InlineVideoCard({ file, own, onPress }: InlineVideoCardProps) {
  const t = useT()
  const styles = useStyles()
  const { inkHint } = useColors()
  const info = useMediaInfo(file)
  const reloadKey = use(FileReloadKeyContext)
  /** The reload key when the user started the video. A new URL would restart it, for example when the agent finishes. */
  const [startedKey, setStartedKey] = useState<string | null>(null)
  const caption = fileCaption(file, info?.size)
  const accessibility = useAccessibilityValue(caption)
  if (info?.missing && 'path' in file.ref) return null
  return (
    <View style={[styles.card, own && styles.own]}>
      {startedKey !== null ? (
        <View style={styles.stage}>
          <FileReloadKeyContext value={startedKey}>
            <RemoteMediaPlayer autoPlay file={file} onOpenInSystem={onPress} />
          </FileReloadKeyContext>
        </View>
      ) : (
        <Pressable
          role="button"
          aria-label={t('Play video')}
          onPress={() => setStartedKey(reloadKey)}
          style={({ pressed }) => [styles.stage, pressed && styles.pressed]}
        >
          <View style={styles.play}>
            <Icon name="caretRight" size={24} color="#ffffff" />
          </View>
        </Pressable>
      )}
      <Pressable
        role="button"
        aria-label={file.name}
        {...accessibility.rowProps}
        onPress={onPress}
        style={({ pressed }) => [styles.footer, pressed && styles.pressed]}
      >
        <FileBadge kind="video" size={28} />
        <View style={{ flex: 1 }}>
          <AppText variant="uiMedium" numberOfLines={1} ellipsizeMode="middle">
            {file.name}
          </AppText>
          <AppText
            {...accessibility.valueProps}
            variant="caption"
            tone="muted"
            numberOfLines={1}
            style={tabularNums}
          >
            {caption}
          </AppText>
        </View>
        <Icon name="chevronRight" size={sizes.iconSm} color={inkHint} />
      </Pressable>
    </View>
  )
}

interface RemoteMediaPlayerProps {
  file: Pick<MediaFile, 'ref'>
  /** Default false. */
  audio?: boolean
  /**
   * Starts playing without a tap. Default false. Ignored if the computer was unreachable at first, because the user may
   * no longer be watching.
   */
  autoPlay?: boolean
  /** Called when the media can't be played here and the user wants to open it in another app. */
  onOpenInSystem: () => void
}

/** Plays a video or audio file from the computer. */
export function RemoteMediaPlayer({
  file,
  audio = false,
  autoPlay = false,
  onOpenInSystem,
}: RemoteMediaPlayerProps) {
  const { inkSecondary } = useColors()
  const [{ attempt, plays }, setAttempt] = useState({ attempt: 0, plays: autoPlay })
  // Players in browsers can't send the credential, so on the web the complete file is downloaded first.
  const { source, error } = useMediaSource(file.ref, attempt, Platform.OS === 'web')
  const isUnreachable = !useIsComputerConnectedOrUnknown()
  const [wasUnreachable, setWasUnreachable] = useState(false)
  if (isUnreachable && !source && !wasUnreachable) setWasUnreachable(true)
  // Load the source again, because its URL may contain an access token that has expired.
  const retry = (plays: boolean) => {
    setAttempt({ attempt: attempt + 1, plays })
    setWasUnreachable(false)
  }
  if (error !== null)
    return <PlaybackErrorBanner onRetry={() => retry(autoPlay)} onOpenInSystem={onOpenInSystem} />
  const spinner = <ActivityIndicator color={inkSecondary} />
  if (!source) return spinner
  return (
    <MediaPlayer
      key={attempt}
      source={source}
      audio={audio}
      autoPlay={plays && !wasUnreachable}
      onRetry={retry}
      onOpenInSystem={onOpenInSystem}
      whileLoading={spinner}
    />
  )
}

const useStyles = themedStyles(colors => ({
  card: {
    alignSelf: 'flex-start',
    width: '100%',
    maxWidth: 340,
    overflow: 'hidden',
    ...panelBoxStyle(colors, radii.composer),
  },
  own: { alignSelf: 'flex-end' },
  stage: {
    aspectRatio: 16 / 9,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: withAlpha(colors.ink, 0.08),
  },
  play: { ...centeredCircleStyle(52), backgroundColor: 'rgba(0, 0, 0, 0.6)' },
  footer: { flexDirection: 'row', alignItems: 'center', gap: space.lg, padding: space.lg },
  pressed: { opacity: 0.7 },
}))
