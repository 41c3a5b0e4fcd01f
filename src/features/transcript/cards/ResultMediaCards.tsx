// The images and videos that a turn created. Placeholders are shown while they are being generated.
import { useState } from 'react'
import { Pressable, StyleSheet, View, type ViewStyle } from 'react-native'
import { useExistingFilePath } from '@/features/markdown/useExistingFilePath'
import { openFile, openImages } from '@/features/media/openFile'
import { RemoteImage } from '@/features/media/RemoteImage'
import type { ViewerMeta } from '@/features/media/viewedImageMetadata'
import { useT } from '@/i18n'
import Animated from '@/platform/motion'
import type { FileEntry, MediaEntry } from '@/tarn/conversation/conversationTypes'
import { isAbsolutePath } from '@/tarn/files/paths'
import { useShouldAnimate } from '@/ui/activity/useShouldAnimate'
import { PillButton } from '@/ui/forms/PillButton'
import { Icon } from '@/ui/icons/Icon'
import { IMAGE_BUTTON_ROLE } from '@/ui/imageButtonRole'
import { Shimmer } from '@/ui/shimmer/Shimmer'
import { AppText } from '@/ui/text/AppText'
import {
  centeredCircleStyle,
  panelBoxStyle,
  radii,
  sizes,
  space,
  themedStyles,
  typography,
  useColors,
} from '@/ui/theme/theme'

/**
 * Width divided by height, assumed when an entry has no ratio of its own. A video starts at 16 /
 * 9, about 1.78, and an image starts as a square. The `Record` type forces every new kind of media
 * to get a value here.
 */
const DEFAULT_ASPECT_RATIO: Record<MediaEntry['kind'], number> = { image: 1, video: 16 / 9 }

/**
 * Keeps extreme shapes usable. A panorama of 4000 × 1000 has the ratio 4 and gets 2.5, and a strip
 * of 500 × 2000 has 0.25 and gets 0.5. The check comes first because `Math.min` and `Math.max`
 * would pass NaN on to the layout. Zero, negative and infinite ratios also become a square.
 */
export function limitMediaAspectRatio(ratio: number): number {
  return Number.isFinite(ratio) && ratio > 0 ? Math.min(Math.max(ratio, 0.5), 2.5) : 1
}

/**
 * Used by both `frameShape` and the `frame` style, which have to agree: the width limit is this
 * height times the ratio. At 16 / 9 a frame is at most about 498 wide, at the lowest ratio of 0.5
 * only 140, and at 2.5 it is 700.
 */
const MAX_FRAME_HEIGHT = 280

/** In a wide window, the frame is narrower than the row. Otherwise, its maximum height would cut the picture. */
const frameShape = (aspectRatio: number): ViewStyle => ({
  aspectRatio,
  maxWidth: MAX_FRAME_HEIGHT * aspectRatio,
})

interface ResultMediaCardsProps {
  /**
   * Also the order on screen and in the viewer. Entries that are pending or failed are part of the
   * list and count towards the page size.
   */
  media: readonly MediaEntry[]
  /** The chat that receives the user's requests to edit an image. */
  conversationId?: string
}

/** Number of images and videos that are shown at first, and added by each press of "Show more". */
const PAGE_SIZE = 24

/**
 * Paging limits only the cards that are rendered. `openResultImages` gets the whole list, so the
 * viewer also receives finished images that are still behind "Show more".
 */
export function ResultMediaCards({ media, conversationId }: ResultMediaCardsProps) {
  const t = useT()
  // The count may go past the end of the list. With 50 entries it goes 24, 48, 72. `slice` then
  // returns all 50, and the button disappears because 50 isn't more than 72.
  const [visibleCount, setVisibleCount] = useState(PAGE_SIZE)
  return (
    <View style={{ paddingHorizontal: sizes.screenPadding, gap: space.md }}>
      {media.slice(0, visibleCount).map(entry => (
        <ResultMediaCard
          key={entry.id}
          entry={entry}
          onOpenImage={file => openResultImages(media, file, conversationId)}
        />
      ))}
      {media.length > visibleCount && (
        <PillButton
          tall
          label={t('Show more')}
          onPress={() => setVisibleCount(visibleCount + PAGE_SIZE)}
          style={SHOW_MORE_STYLE}
        />
      )}
    </View>
  )
}

/**
 * Children of a column stretch to its full width by default. This keeps the button as wide as its
 * content.
 */
const SHOW_MORE_STYLE = { alignSelf: 'flex-start' } as const

/** Opens the viewer with all finished images, starting at the pressed one. */
function openResultImages(media: readonly MediaEntry[], pressed: FileEntry, conversationId?: string): void {
  // `flatMap` filters and narrows in one step: after the check for `ready`, TypeScript knows that
  // the entry has a file. Each file stays paired with its entry, because both are needed below.
  const images = media.flatMap(entry =>
    entry.kind === 'image' && entry.status === 'ready' ? [{ entry, file: entry.file }] : [],
  )
  // Built from the same array as `files`, in the same order, so that `metas[i]` describes
  // `files[i]`. Filter or sort `images` itself, not just one of the two lists. The conditional
  // spreads leave a key out entirely instead of setting it to undefined.
  const metas = images.map(({ entry, file }): ViewerMeta => {
    const { id, aspectRatio, sourceId } = entry
    return {
      fileId: file.id,
      jobId: id,
      parentJobId: null,
      ...(conversationId && { conversationId }),
      ...(aspectRatio && { aspectRatio }),
      // This is the id of a turn, not of a thread. The viewer only uses it if there is no `conversationId`.
      ...(sourceId && { threadId: sourceId }),
    }
  })
  const files = images.map(({ file }) => file)
  // The index counts finished images only. For image A, a video, a pending image and image B,
  // pressing B gives 1, not 3. Files are compared by id, so the pressed file doesn't have to be
  // the same object.
  openImages(
    files,
    files.findIndex(({ id }) => id === pressed.id),
    { metas, asVersions: true },
  )
}

interface ResultMediaCardProps {
  entry: MediaEntry
  /**
   * Called only for finished images. Videos open through `openFile` in `VideoCard`, and the other
   * states can't be pressed.
   */
  onOpenImage: (file: FileEntry) => void
}

/**
 * All hooks run before the first return that depends on the status. Their order therefore stays
 * the same when an entry changes from pending to ready, and the ratio state survives that change.
 */
export function ResultMediaCard({ entry, onOpenImage }: ResultMediaCardProps) {
  const t = useT()
  const styles = useStyles()
  const { kind } = entry
  const isVideo = kind === 'video'
  // The card keeps the aspect ratio of its placeholder until the finished image has loaded and reports its real size.
  const [ratio, setRatio] = useState(() =>
    limitMediaAspectRatio(entry.aspectRatio ?? DEFAULT_ASPECT_RATIO[kind]),
  )
  // Derived on each render, so a ratio that `onSize` stores reshapes the frame at once.
  const shape = frameShape(ratio)

  // Every status other than `ready` and `failed` is shown as being in progress. Below this block,
  // TypeScript knows that `entry.file` exists.
  if (entry.status !== 'ready') {
    if (entry.status === 'failed') return <FailedMedia isVideo={isVideo} />
    const label = isVideo ? t('Generating video…') : t('Drawing image…')
    return <PendingMediaPlaceholder ratio={ratio} label={label} />
  }
  const { file } = entry
  // `VideoCard` gets no size callback, so a video keeps the ratio that was chosen when the card
  // was mounted.
  if (isVideo) return <VideoCard file={file} shape={shape} />
  // An image of 1920 × 1080 changes a square frame to about 1.78. Sizes with a zero are skipped.
  // Otherwise, `limitMediaAspectRatio` would turn them into a square and discard the ratio of the
  // placeholder.
  const onSize = (width: number, height: number) => {
    if (width > 0 && height > 0) setRatio(limitMediaAspectRatio(width / height))
  }
  return (
    <Pressable
      {...IMAGE_BUTTON_ROLE}
      aria-label={`${file.name} · ${t('Tap to edit')}`}
      onPress={() => onOpenImage(file)}
      style={({ pressed }) => [styles.frame, shape, pressed && styles.pressed]}
    >
      <RemoteImage
        mediaRef={file.ref}
        label={file.name}
        style={StyleSheet.absoluteFill}
        resizeMode="cover"
        onSize={onSize}
      />
      <View style={styles.badge}>
        <Icon name="edit" size={12} color="#ffffff" />
        <AppText variant="captionMedium" tone="onColor">
          {t('Tap to edit')}
        </AppText>
      </View>
    </Pressable>
  )
}

/**
 * Renders nothing if the computer doesn't have the file. A reply may name a video that the agent only plans to create.
 */
function VideoCard({ file: mentionedFile, shape }: { file: FileEntry; shape: ViewStyle }) {
  const t = useT()
  const styles = useStyles()
  // Only a relative path has to be looked up on the computer. Absolute paths, and refs that have
  // no path at all, skip the check for existence below.
  const relativePath =
    'path' in mentionedFile.ref && !isAbsolutePath(mentionedFile.ref.path) ? mentionedFile.ref.path : ''
  // Called for every kind of ref, because a hook must not be called conditionally.
  const existingPath = useExistingFilePath(relativePath)
  // A relative path stays hidden for as long as the hook returns no path for it.
  if (relativePath && !existingPath) return null
  // The path that was found replaces both the id and the path in the ref, so `openFile` gets the
  // real location. This is a copy, because the entry belongs to the conversation data and must not
  // be changed.
  const file = existingPath
    ? { ...mentionedFile, id: existingPath, ref: { ...mentionedFile.ref, path: existingPath } }
    : mentionedFile
  return (
    <Pressable
      role="button"
      aria-label={t('Play {name}', { name: file.name })}
      onPress={() => openFile(file)}
      style={({ pressed }) => [styles.frame, styles.tall, shape, pressed && styles.pressed]}
    >
      <View style={styles.play}>
        <Icon name="caretRight" size={sizes.iconLg} color="#ffffff" />
      </View>
      <AppText variant="secondary" numberOfLines={1} style={styles.name}>
        {file.name}
      </AppText>
      <View style={styles.badge}>
        <AppText variant="captionMedium" tone="onColor">
          {t('Video')}
        </AppText>
      </View>
    </Pressable>
  )
}

/**
 * Doesn't use the media frame or its ratio. When generation fails, the large placeholder shrinks
 * to a single row.
 */
function FailedMedia({ isVideo }: { isVideo: boolean }) {
  const t = useT()
  const styles = useStyles()
  const { inkSecondary } = useColors()
  return (
    <View style={styles.failed}>
      <Icon name="info" size={sizes.iconSm} color={inkSecondary} />
      <AppText variant="secondary" tone="inkSecondary">
        {isVideo ? t('Couldn’t make this video') : t('Couldn’t make this image')}
      </AppText>
    </View>
  )
}

/**
 * Because of `alternate`, a full cycle takes 1.8 seconds: 900 ms up to full opacity and 900 ms
 * back. Without the animation, the layer rests at the opacity of 0.8 from its own style.
 */
const PULSE_ANIMATION = {
  animationName: { from: { opacity: 0.65 }, to: { opacity: 1 } },
  animationDuration: 900,
  animationDirection: 'alternate',
  animationIterationCount: 'infinite',
  animationTimingFunction: 'ease-in-out',
} as const

/**
 * Takes the ratio rather than a finished style, and applies `frameShape` itself. The caller must
 * limit the ratio first, as `ResultMediaCard` does.
 */
export function PendingMediaPlaceholder({ ratio, label }: { ratio: number; label: string }) {
  const styles = useStyles()
  const shouldAnimate = useShouldAnimate()
  return (
    <View role="img" aria-label={label} style={[styles.frame, styles.tall, frameShape(ratio)]}>
      <Animated.View style={[styles.layer, shouldAnimate && PULSE_ANIMATION]} />
      <Shimmer style={styles.label}>{label}</Shimmer>
    </View>
  )
}

/**
 * The image fills the frame absolutely and adds no height, so the frame gets its height from
 * `aspectRatio`. `overflow` clips the image to the frame. The badge lies on top of the button, and
 * its `pointerEvents` lets presses through.
 */
const useStyles = themedStyles(colors => ({
  frame: {
    width: '100%',
    maxHeight: MAX_FRAME_HEIGHT,
    alignItems: 'center',
    justifyContent: 'center',
    overflow: 'hidden',
    ...panelBoxStyle(colors),
  },
  tall: { minHeight: 160 },
  pressed: { opacity: 0.72 },
  layer: { ...StyleSheet.absoluteFill, backgroundColor: colors.fillSecondary, opacity: 0.8 },
  label: { ...typography.secondary, color: colors.inkSecondary },
  failed: { flexDirection: 'row', alignItems: 'center', gap: space.md, minHeight: 30 },
  play: { ...centeredCircleStyle(52), backgroundColor: 'rgba(0, 0, 0, 0.6)' },
  name: { maxWidth: '80%', marginTop: space.md },
  badge: {
    position: 'absolute',
    right: space.md,
    bottom: space.md,
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.xs,
    paddingHorizontal: space.md,
    paddingVertical: space.xs,
    borderRadius: radii.pill,
    backgroundColor: 'rgba(0, 0, 0, 0.6)',
    pointerEvents: 'none',
  },
}))
