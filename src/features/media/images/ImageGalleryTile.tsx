// The tile of an image or video in the gallery.
import { memo } from 'react'
import { Pressable, StyleSheet, View } from 'react-native'
import { useT } from '@/i18n'
import { formatPromptForDisplay } from '@/tarn/media/edits/editPrompts'
import { authorizeMediaServiceUri, type MediaClient, mediaJobPreviewUrl } from '@/tarn/media/mediaClient'
import { isVideoJob, type MediaJob } from '@/tarn/media/mediaGenerationShapes'
import { useAccessibilityValue } from '@/ui/accessibilityValue'
import { Icon } from '@/ui/icons/Icon'
import { IMAGE_BUTTON_ROLE } from '@/ui/imageButtonRole'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TRUNCATED_TEXT } from '@/ui/text/centeredTextStyles'
import { RADIUS_CURVE, radii, space, tabularNums, themedStyles, useColors } from '@/ui/theme/theme'
import { RemoteImage } from '../RemoteImage'

interface ImageGalleryTileProps {
  client: MediaClient
  /** The media service's job that created the image or video. */
  job: MediaJob
  /**
   * Used for both width and height. The grid computes its row offsets from the same number, so the
   * tile must not grow with its content.
   */
  size: number
  /** The number of versions of the image, including this one. */
  versionCount: number
  /**
   * Gets the job as an argument, so one function can serve the whole grid.
   */
  onOpen: (job: MediaJob) => void
}

/**
 * Memoized, because the grid renders again whenever the loader reports a change, for example when
 * loading starts. `versionCount` is passed as a plain number for the same reason: a new lookup
 * that gives the same count doesn't render the tile again.
 */
export const ImageGalleryTile = memo(function ImageGalleryTile(props: ImageGalleryTileProps) {
  const { client, job, size, versionCount, onOpen } = props
  const t = useT()
  const styles = useStyles()
  const { muted } = useColors()
  const isVideo = isVideoJob(job)
  // The empty URL sends videos to the placeholder, so the grid doesn't request their preview file
  // just to show a tile.
  const uri = isVideo ? '' : mediaJobPreviewUrl(client, job)
  // May be empty. The placeholder then shows only its icon, while the label below still names the
  // kind of media.
  const promptText = formatPromptForDisplay(job.prompt)
  const label = promptText || t(isVideo ? 'Video' : 'Image')
  // The count includes the image itself, so it is shown from 2 upwards. An image with a single
  // version gets an empty text, which hides the badge.
  const badge = isVideo ? t('Video') : versionCount > 1 ? `${versionCount}` : ''
  // If the badge only repeats the label, as for a video without a prompt, no value is passed, so
  // that it isn't announced twice.
  const accessibility = useAccessibilityValue(badge === label ? undefined : badge)
  return (
    <Pressable
      {...IMAGE_BUTTON_ROLE}
      aria-label={label}
      {...accessibility.rowProps}
      onPress={() => onOpen(job)}
      style={({ pressed }) => [styles.tile, { width: size, height: size }, pressed && styles.pressed]}
    >
      {uri ? (
        <RemoteImage
          directSource={authorizeMediaServiceUri(client, uri)}
          label={label}
          style={StyleSheet.absoluteFill}
        />
      ) : (
        <View style={styles.placeholder}>
          <Icon name={isVideo ? 'video' : 'image'} size={28} color={muted} />
          <AppText variant="secondary" tone="inkSecondary" numberOfLines={2} style={CENTERED_TRUNCATED_TEXT}>
            {promptText}
          </AppText>
        </View>
      )}
      {badge !== '' && (
        <View {...accessibility.valueProps} style={styles.badge}>
          {isVideo && <Icon name="caretRight" size={12} color="#ffffff" />}
          <AppText variant="captionMedium" tone="onColor" style={tabularNums}>
            {badge}
          </AppText>
        </View>
      )}
    </Pressable>
  )
})

/**
 * `overflow: 'hidden'` clips the image, which fills the tile absolutely, to the rounded corners.
 * The badge lies above the image and lets touches through to the button.
 */
const useStyles = themedStyles(colors => ({
  tile: {
    alignItems: 'center',
    justifyContent: 'center',
    overflow: 'hidden',
    borderRadius: radii.card,
    ...RADIUS_CURVE,
    backgroundColor: colors.fillSecondary,
  },
  pressed: { opacity: 0.72 },
  placeholder: { alignItems: 'center', gap: space.md, padding: space.lg },
  badge: {
    position: 'absolute',
    right: space.md,
    bottom: space.md,
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.xs,
    minWidth: 24,
    justifyContent: 'center',
    paddingHorizontal: space.md,
    paddingVertical: space.xs,
    borderRadius: radii.pill,
    backgroundColor: 'rgba(0, 0, 0, 0.6)',
    pointerEvents: 'none',
  },
}))
