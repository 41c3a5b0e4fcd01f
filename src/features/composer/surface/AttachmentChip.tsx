// An attached file with its upload progress. The user can remove it, retry a failed upload, or send the original photo.
import { Image } from 'expo-image'
import { ActivityIndicator, Pressable, View } from 'react-native'
import { t } from '@/i18n'
import type { Attachment } from '@/tarn/outgoing/attachments'
import type { UploadState } from '@/tarn/outgoing/uploads'
import { FileTypeIcon } from '@/ui/files/FileTypeIcon'
import { Icon } from '@/ui/icons/Icon'
import { PRESSED_STYLE } from '@/ui/pressedStyle'
import { AppText } from '@/ui/text/AppText'
import {
  centeredSquareStyle,
  RADIUS_CURVE,
  radii,
  sizes,
  space,
  themedStyles,
  useColors,
} from '@/ui/theme/theme'
import { isImage } from '../attaching/attachmentSizeLimits'
import { UploadRing } from '../controls/UploadRing'

/**
 * Without `state`, neither progress nor a failure is shown. Without `onOriginal`, the chip has no
 * long press and no hint about it.
 */
interface AttachmentChipProps {
  attachment: Attachment
  state?: UploadState
  onRemove: () => void
  /** Retries a failed upload. */
  onRetry?: () => void
  /** Called on a long press, to send the full-size photo instead. */
  onOriginal?: () => void
}

/**
 * The remove button is a sibling of the large pressable, not its child, so it keeps working while
 * the large one is disabled.
 */
export function AttachmentChip({ attachment, state, onRemove, onRetry, onOriginal }: AttachmentChipProps) {
  const styles = useStyles()
  const { danger } = useColors()
  const { name } = attachment
  const failed = state?.status === 'failed'
  const isPicture = isImage(attachment)
  // A chip that hasn't failed is enabled just for the long press; its `onPress` stays undefined,
  // so a tap does nothing.
  const isPressable = failed || onOriginal !== undefined
  return (
    <View style={styles.chip}>
      <Pressable
        role="button"
        aria-label={failed ? t("{name} didn't upload. Tap to try again", { name }) : name}
        accessibilityHint={onOriginal && t('Long-press to send the original photo')}
        disabled={!isPressable}
        onPress={failed ? onRetry : undefined}
        onLongPress={onOriginal}
        style={isPicture ? styles.thumbnail : styles.file}
      >
        {isPicture ? (
          <Thumbnail attachment={attachment} state={state} />
        ) : (
          <FileLabel attachment={attachment} state={state} />
        )}
        {failed && (
          <View style={[styles.failed, isPicture && styles.failedThumbnail]}>
            {isPicture && <Icon name="refresh" size={sizes.iconSm} color={danger} />}
          </View>
        )}
      </Pressable>
      <Pressable
        role="button"
        aria-label={t('Remove {name}', { name })}
        hitSlop={REMOVE_HIT_SLOP}
        onPress={onRemove}
        style={({ pressed }) => [
          styles.remove,
          isPicture && styles.removeThumbnail,
          pressed && PRESSED_STYLE,
        ]}
      >
        <RemoveIcon overPicture={isPicture} />
      </Pressable>
    </View>
  )
}

/**
 * Over a picture the button has a dark translucent background in each theme, so the icon is white
 * there instead of following the theme's ink color.
 */
function RemoveIcon({ overPicture }: { overPicture: boolean }) {
  const { ink } = useColors()
  return <Icon name="close" size={12} color={overPicture ? 'white' : ink} />
}

type StatusIconProps = Pick<AttachmentChipProps, 'attachment' | 'state'>

/**
 * A failed upload without pending work shows no scrim here. `AttachmentChip` lays its own overlay
 * with the refresh icon over the picture.
 */
function Thumbnail({ attachment, state }: StatusIconProps) {
  const styles = useStyles()
  // `pending` counts as working even before there is an upload state.
  const working = attachment.pending || state?.status === 'uploading'
  return (
    <>
      <Image
        accessibilityLabel={attachment.name}
        source={attachment.uri ? { uri: attachment.uri } : null}
        contentFit="cover"
        style={styles.picture}
      />
      {working && (
        <View style={styles.scrim}>
          <StatusIcon attachment={attachment} state={state} size={THUMBNAIL_SIZE - 16} />
        </View>
      )}
    </>
  )
}

/**
 * Here the icon itself reports a failure, so the overlay of `AttachmentChip` adds just the red
 * border for files. The name shrinks to one line, which keeps the icon visible.
 */
function FileLabel({ attachment, state }: StatusIconProps) {
  return (
    <>
      <StatusIcon attachment={attachment} state={state} size={sizes.icon} stroke={2} />
      <AppText variant="secondary" numberOfLines={1} style={{ flexShrink: 1 }}>
        {attachment.name}
      </AppText>
    </>
  )
}

/**
 * The order of the checks sets the priority: a failure hides the spinner, and `pending` hides the
 * ring, as it has no progress to show. The file type icon is reached only from `FileLabel`,
 * because `Thumbnail` renders this component only while working.
 */
function StatusIcon({
  attachment,
  state,
  size,
  stroke,
}: StatusIconProps & { size: number; stroke?: number }) {
  const { inkSecondary, danger } = useColors()
  if (state?.status === 'failed') return <Icon name="refresh" size={size} color={danger} />
  if (attachment.pending) return <ActivityIndicator aria-hidden size="small" color={inkSecondary} />
  if (state?.status === 'uploading')
    return <UploadRing size={size} progress={state.progress} stroke={stroke} />
  return <FileTypeIcon name={attachment.name} isDir={false} size={size} />
}

/**
 * Also sets the size of the progress ring, which is 64 - 16 = 48 and so leaves 8 points on each
 * side.
 */
const THUMBNAIL_SIZE = 64
/**
 * Extends the small remove button to 20 + 2 × 12 = 44 points in each direction, the usual minimum
 * for a touch target.
 */
const REMOVE_HIT_SLOP = 12
/**
 * Shared by the thumbnail, the file chip and the failure overlay, so that the red border follows
 * the corners of what it covers.
 */
const CORNERS = { borderRadius: 14, ...RADIUS_CURVE }

/**
 * The remove button sticks out by 4 points on a file chip but sits inside a thumbnail. It belongs
 * to `chip`, which has no `overflow: 'hidden'`; inside `thumbnail` it would be clipped.
 * `removeThumbnail` and `failedThumbnail` override their base styles and must follow them in the
 * style arrays.
 */
const useStyles = themedStyles(colors => ({
  chip: { justifyContent: 'center' },
  thumbnail: { width: THUMBNAIL_SIZE, height: THUMBNAIL_SIZE, overflow: 'hidden', ...CORNERS },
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
    ...centeredSquareStyle(20),
    borderRadius: radii.pill,
    backgroundColor: colors.surfaceRaised,
  },
  removeThumbnail: { top: 4, right: 4, backgroundColor: 'rgba(0, 0, 0, 0.55)' },
}))
