// One picture or video of the gallery.
import { memo } from 'react'
import { Pressable, StyleSheet, View } from 'react-native'
import { useT } from '@/i18n'
import { wordsOfOrder } from '@/tarn/media/edits/imageEdit'
import { isVideoJob, type MediaJob } from '@/tarn/media/jobs'
import { type MediaClient, mediaJobPreviewUrl, mediaSourceAt } from '@/tarn/media/mediaClient'
import { Icon } from '@/ui/icons/Icon'
import { PICTURE_BUTTON } from '@/ui/pictureButton'
import { useSpokenValue } from '@/ui/spokenValue'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_CUT_TEXT } from '@/ui/text/centered'
import { RADIUS_CURVE, radii, space, tabularNums, themedStyles, useColors } from '@/ui/theme/theme'
import { RemoteImage } from '../RemoteImage'

interface GalleryTileProps {
  client: MediaClient
  job: MediaJob
  /**
   * Width and height of the square tile, in layout units.
   */
  side: number
  /** How many there are of the picture, with itself. */
  versions: number
  /**
   * Receives the job, so the parent can pass the same function to all tiles.
   */
  onOpen: (job: MediaJob) => void
}

/**
 * Because of `memo`, a tile renders again only when one of its props has a new identity or value.
 * A parent that creates a new `onOpen` on each render would defeat this for the whole grid.
 */
export const GalleryTile = memo(function GalleryTile(props: GalleryTileProps) {
  const { client, job, side, versions, onOpen } = props
  const t = useT()
  const styles = useStyles()
  const { muted } = useColors()
  const isVideo = isVideoJob(job)
  // A video gets no URL here, so it takes the branch with the icon and the words. An image whose
  // preview URL is empty ends up there too.
  const uri = isVideo ? '' : mediaJobPreviewUrl(client, job)
  const words = wordsOfOrder(job.prompt)
  // The label falls back to the kind of media when the prompt leaves no words, so the button is
  // never without a name.
  const label = words || t(isVideo ? 'Video' : 'Image')
  // A video shows its kind, and an image shows its number of versions if there are several: 3
  // versions give "3", while 1 gives an empty text and therefore no badge.
  const badge = isVideo ? t('Video') : versions > 1 ? `${versions}` : ''
  // A video without words has "Video" as its label and as its badge. Passing undefined then keeps
  // the same word from being given twice.
  const spoken = useSpokenValue(badge === label ? undefined : badge)
  return (
    <Pressable
      {...PICTURE_BUTTON}
      aria-label={label}
      {...spoken.row}
      onPress={() => onOpen(job)}
      style={({ pressed }) => [styles.tile, { width: side, height: side }, pressed && styles.pressed]}
    >
      {uri ? (
        <RemoteImage
          directSource={mediaSourceAt(client, uri)}
          label={label}
          style={StyleSheet.absoluteFill}
        />
      ) : (
        <View style={styles.unseen}>
          <Icon name={isVideo ? 'video' : 'image'} size={28} color={muted} />
          <AppText variant="secondary" tone="inkSecondary" numberOfLines={2} style={CENTERED_CUT_TEXT}>
            {words}
          </AppText>
        </View>
      )}
      {badge !== '' && (
        <View {...spoken.value} style={styles.badge}>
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
 * The badge ignores touches, so that a tap on it still reaches the tile below. Its minimum width
 * of 24 keeps a single digit from making it too narrow.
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
  unseen: { alignItems: 'center', gap: space.md, padding: space.lg },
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
