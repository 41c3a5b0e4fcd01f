// A video among a message's files. Nothing of it is fetched, nor its player loaded, before it is started.
import { useState } from 'react'
import { ActivityIndicator, Platform, Pressable, View } from 'react-native'
import { useWithinReach } from '@/features/connection/useConnection'
import { useT } from '@/i18n'
import type { FileEntry } from '@/tarn/conversation/types'
import { fileCaption } from '@/tarn/files/fileCaption'
import type { MediaFile } from '@/tarn/files/mediaRef'
import { Icon } from '@/ui/icons/Icon'
import { useSpokenValue } from '@/ui/spokenValue'
import { AppText } from '@/ui/text/AppText'
import { withAlpha } from '@/ui/theme/color'
import { disc, panel, radii, sizes, space, tabularNums, themedStyles, useColors } from '@/ui/theme/theme'
import { FileBadge } from './FileBadge'
import { MediaPlayer } from './LaterPlayer'
import { MediaFailed } from './MediaFailed'
import { useMediaInfo } from './useMediaInfo'
import { useMediaSource } from './useMediaSource'

interface InlineVideoCardProps {
  file: FileEntry
  own: boolean
  /** Opens it on a screen of its own. */
  onPress: () => void
}

export function InlineVideoCard({ file, own, onPress }: InlineVideoCardProps) {
  const t = useT()
  const styles = useStyles()
  const { inkHint } = useColors()
  const info = useMediaInfo(file)
  const [started, setStarted] = useState(false)
  const caption = fileCaption(file, info?.size)
  const spoken = useSpokenValue(caption)
  if (info?.missing && 'path' in file.ref) return null
  return (
    <View style={[styles.card, own && styles.own]}>
      {started ? (
        <View style={styles.stage}>
          <RemotePlayer autoPlay file={file} onOpenInSystem={onPress} />
        </View>
      ) : (
        <Pressable
          role="button"
          aria-label={t('Play video')}
          onPress={() => setStarted(true)}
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
        {...spoken.row}
        onPress={onPress}
        style={({ pressed }) => [styles.footer, pressed && styles.pressed]}
      >
        <FileBadge kind="video" size={28} />
        <View style={{ flex: 1 }}>
          <AppText variant="uiMedium" numberOfLines={1} ellipsizeMode="middle">
            {file.name}
          </AppText>
          <AppText {...spoken.value} variant="caption" tone="muted" numberOfLines={1} style={tabularNums}>
            {caption}
          </AppText>
        </View>
        <Icon name="chevronRight" size={sizes.iconSm} color={inkHint} />
      </Pressable>
    </View>
  )
}

interface RemotePlayerProps {
  file: Pick<MediaFile, 'ref'>
  /** Default false. */
  audio?: boolean
  /** Default false. Whoever waited for the computer to come back plays it himself. */
  autoPlay?: boolean
  /** Offered when it can't be played here. */
  onOpenInSystem: () => void
}

/** Plays a video or sound of the computer. */
export function RemotePlayer({ file, audio = false, autoPlay = false, onOpenInSystem }: RemotePlayerProps) {
  const { inkSecondary } = useColors()
  // A browser's player can't send the credential, so there the video comes whole before it plays.
  const [tries, setTries] = useState(0)
  const { source, error } = useMediaSource(file.ref, tries, Platform.OS === 'web')
  const isAway = !useWithinReach()
  const [isLate, setLate] = useState(false)
  if (isAway && !source && !isLate) setLate(true)
  if (error !== null) {
    const retry = () => {
      setTries(tries + 1)
      setLate(false)
    }
    return <MediaFailed onRetry={retry} onOpenInSystem={onOpenInSystem} />
  }
  const waiting = <ActivityIndicator color={inkSecondary} />
  if (!source) return waiting
  return (
    <MediaPlayer
      source={source}
      audio={audio}
      autoPlay={autoPlay && !isLate}
      onOpenInSystem={onOpenInSystem}
      whileLoading={waiting}
    />
  )
}

const useStyles = themedStyles(colors => ({
  card: {
    alignSelf: 'flex-start',
    width: '100%',
    maxWidth: 340,
    overflow: 'hidden',
    ...panel(colors, radii.composer),
  },
  own: { alignSelf: 'flex-end' },
  stage: {
    aspectRatio: 16 / 9,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: withAlpha(colors.ink, 0.08),
  },
  play: { ...disc(52), backgroundColor: 'rgba(0, 0, 0, 0.6)' },
  footer: { flexDirection: 'row', alignItems: 'center', gap: space.lg, padding: space.lg },
  pressed: { opacity: 0.7 },
}))
