// One attached file: how it looks, how far its upload has come, and what can be done with it.
import { Image } from 'expo-image'
import { ActivityIndicator, Pressable, View } from 'react-native'
import { t } from '@/i18n'
import type { Attachment } from '@/tarn/outgoing/attachments'
import type { UploadState } from '@/tarn/outgoing/uploads'
import { FileTypeIcon } from '@/ui/files/FileTypeIcon'
import { Icon } from '@/ui/icons/Icon'
import { PRESSED } from '@/ui/pressed'
import { AppText } from '@/ui/text/AppText'
import { RADIUS_CURVE, radii, sizes, space, square, themedStyles, useColors } from '@/ui/theme/theme'
import { isImage } from '../attaching/limits'
import { UploadRing } from '../controls/UploadRing'

interface AttachmentChipProps {
  attachment: Attachment
  state?: UploadState
  onRemove: () => void
  /** Tries a failed upload again. */
  onRetry?: () => void
  /** Asks whether the full-size photo should go instead. */
  onOriginal?: () => void
}

export function AttachmentChip({ attachment, state, onRemove, onRetry, onOriginal }: AttachmentChipProps) {
  const styles = useStyles()
  const { danger } = useColors()
  const { name } = attachment
  const failed = state?.status === 'failed'
  const picture = isImage(attachment)
  const does = failed || onOriginal !== undefined
  return (
    <View style={styles.chip}>
      <Pressable
        role="button"
        aria-label={failed ? t("{name} didn't upload. Tap to try again", { name }) : name}
        accessibilityHint={onOriginal && t('Long-press to send the original photo')}
        disabled={!does}
        onPress={failed ? onRetry : undefined}
        onLongPress={onOriginal}
        style={picture ? styles.thumbnail : styles.file}
      >
        {picture ? (
          <Thumbnail attachment={attachment} state={state} />
        ) : (
          <FileLabel attachment={attachment} state={state} />
        )}
        {failed && (
          <View style={[styles.failed, picture && styles.failedThumbnail]}>
            {picture && <Icon name="refresh" size={sizes.iconSm} color={danger} />}
          </View>
        )}
      </Pressable>
      <Pressable
        role="button"
        aria-label={t('Remove {name}', { name })}
        hitSlop={REMOVE_MARGIN}
        onPress={onRemove}
        style={({ pressed }) => [styles.remove, picture && styles.removeThumbnail, pressed && PRESSED]}
      >
        <RemoveIcon overPicture={picture} />
      </Pressable>
    </View>
  )
}

function RemoveIcon({ overPicture }: { overPicture: boolean }) {
  const { ink } = useColors()
  return <Icon name="close" size={12} color={overPicture ? 'white' : ink} />
}

type MarkProps = Pick<AttachmentChipProps, 'attachment' | 'state'>

function Thumbnail({ attachment, state }: MarkProps) {
  const styles = useStyles()
  const working = attachment.pending || state?.status === 'uploading'
  return (
    <>
      <Image
        accessibilityLabel={attachment.name}
        source={{ uri: attachment.uri }}
        contentFit="cover"
        style={styles.picture}
      />
      {working && (
        <View style={styles.scrim}>
          <Mark attachment={attachment} state={state} size={THUMBNAIL - 16} />
        </View>
      )}
    </>
  )
}

function FileLabel({ attachment, state }: MarkProps) {
  return (
    <>
      <Mark attachment={attachment} state={state} size={sizes.icon} stroke={2} />
      <AppText variant="secondary" numberOfLines={1} style={{ flexShrink: 1 }}>
        {attachment.name}
      </AppText>
    </>
  )
}

function Mark({ attachment, state, size, stroke }: MarkProps & { size: number; stroke?: number }) {
  const { inkSecondary, danger } = useColors()
  if (state?.status === 'failed') return <Icon name="refresh" size={size} color={danger} />
  if (attachment.pending) return <ActivityIndicator aria-hidden size="small" color={inkSecondary} />
  if (state?.status === 'uploading')
    return <UploadRing size={size} progress={state.progress} stroke={stroke} />
  return <FileTypeIcon name={attachment.name} isDir={false} size={size} />
}

const THUMBNAIL = 64
const REMOVE_MARGIN = 12
const CORNERS = { borderRadius: 14, ...RADIUS_CURVE }

const useStyles = themedStyles(colors => ({
  chip: { justifyContent: 'center' },
  thumbnail: { width: THUMBNAIL, height: THUMBNAIL, overflow: 'hidden', ...CORNERS },
  picture: { width: '100%', height: '100%', backgroundColor: colors.fillSecondary },
  scrim: {
    position: 'absolute',
    inset: 0,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.scrim,
  },
  file: {
    height: 48,
    maxWidth: 190,
    paddingHorizontal: space.lg,
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.md,
    backgroundColor: colors.fillSecondary,
    ...CORNERS,
  },
  failed: {
    position: 'absolute',
    inset: 0,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 2,
    borderColor: colors.danger,
    ...CORNERS,
  },
  failedThumbnail: { backgroundColor: colors.scrim },
  remove: {
    position: 'absolute',
    top: -4,
    right: -4,
    ...square(20),
    borderRadius: radii.pill,
    backgroundColor: colors.surfaceRaised,
  },
  removeThumbnail: { top: 4, right: 4, backgroundColor: 'rgba(0, 0, 0, 0.55)' },
}))
