// The images and files of a user's message, aligned to the right like the message itself.
import type { ReactNode } from 'react'
import { Pressable, StyleSheet, View } from 'react-native'
import { FileBadge } from '@/features/media/FileBadge'
import { LocalImage } from '@/features/media/LocalImage'
import { isImage, openFile, openImages } from '@/features/media/openFile'
import { RemoteImage } from '@/features/media/RemoteImage'
import { createMessageFormatter, useLanguage } from '@/i18n'
import type { FileEntry } from '@/tarn/conversation/conversationTypes'
import { fileKind } from '@/tarn/files/fileKind'
import type { Attachment } from '@/tarn/outgoing/attachments'
import { Icon } from '@/ui/icons/Icon'
import { IMAGE_BUTTON_ROLE } from '@/ui/imageButtonRole'
import { LazyRows } from '@/ui/lists/LazyRows'
import { AppText } from '@/ui/text/AppText'
import { panelBoxStyle, RADIUS_CURVE, radii, sizes, space, themedStyles, useColors } from '@/ui/theme/theme'
import { selectAttachmentTiles } from './selectAttachmentTiles'

interface UserAttachmentGridProps {
  /** Files that are already on the computer. */
  files?: readonly FileEntry[]
  /** Files of a message that is still being sent. */
  local?: readonly Attachment[]
  /** Number of attachments, if nothing else is known about them. Only shown if both lists are empty. */
  fallbackCount?: number
}

/**
 * Holds its texts in both languages right here, unlike texts that go through `useT`. A count of 3
 * gives "3 attached" in English.
 */
const getLabel = createMessageFormatter({ attached: { en: '{count} attached', zh: '已附 {count} 项文件' } })

export function UserAttachmentGrid({ files = [], local = [], fallbackCount = 0 }: UserAttachmentGridProps) {
  const styles = useStyles()
  const { inkSecondary } = useColors()
  const language = useLanguage()
  // The complete list, including images that get no tile. The viewer receives this list together
  // with the index of a tile, so `tiles.remote` must start with the first image and keep this
  // order.
  const images = files.filter(isImage)
  // An attachment without a `uri` can't be previewed, even if its type is an image. It is shown as
  // a pill with its name instead.
  const localImages = local.filter(({ mimeType, uri }) => mimeType.startsWith('image/') && uri !== '')
  const otherFiles = files.filter(file => !isImage(file))
  // Defined as the rest of `local`, not by a second test of the type. Each attachment thus ends up
  // in exactly one of the two lists, whatever the condition above says.
  const otherLocalFiles = local.filter(file => !localImages.includes(file))
  if (files.length + local.length === 0) {
    // A count of zero means that there is nothing to show, not even an empty row.
    if (fallbackCount <= 0) return null
    return (
      <View style={styles.row}>
        <View style={styles.pill}>
          <Icon name="image" size={sizes.iconSm} color={inkSecondary} />
          <AppText variant="secondary">{getLabel(language, 'attached', { count: fallbackCount })}</AppText>
        </View>
      </View>
    )
  }

  const tiles = selectAttachmentTiles(images, localImages)
  // Counts all images, not just the visible tiles. A single image is shown at 220 × 168. With two
  // or more, each becomes a square of 108.
  const imageStyle = images.length + localImages.length === 1 ? styles.photo : styles.tile
  // This is -1 if there are no local tiles, which matches no index.
  const lastLocalIndex = tiles.local.length - 1
  // Local tiles come after the remote ones, and only the very last tile may show the number of
  // hidden images. With 4 remote tiles and no local ones this is 3. With 2 of each it is -1, and
  // the second local tile shows the number.
  const lastRemoteIndex = tiles.local.length > 0 ? -1 : tiles.remote.length - 1
  // Files that are on the computer can be opened. Local ones have no press handler, neither as a
  // tile nor as a pill.
  return (
    <View style={styles.row}>
      <View style={styles.block}>
        {images.length + localImages.length > 0 && (
          <View style={styles.grid}>
            {tiles.remote.map((file, i) => (
              <Pressable
                key={file.id}
                {...IMAGE_BUTTON_ROLE}
                aria-label={file.name}
                style={({ pressed }) => pressed && styles.pressed}
                onPress={() => openImages(images, i)}
              >
                <RemoteImage mediaRef={file.ref} label={file.name} style={imageStyle} />
                {i === lastRemoteIndex && <HiddenCount count={tiles.hidden} />}
              </Pressable>
            ))}
            {tiles.local.map((file, i) => (
              <View key={file.id}>
                <LocalImage uri={file.uri} label={file.name} style={imageStyle} />
                {i === lastLocalIndex && <HiddenCount count={tiles.hidden} />}
              </View>
            ))}
          </View>
        )}
        <LazyRows>
          {otherFiles.map(file => (
            <FilePill key={file.id} file={file} onPress={() => openFile(file, files)} />
          ))}
        </LazyRows>
        <LazyRows>
          {otherLocalFiles.map(file => (
            <FilePill key={file.id} file={file} />
          ))}
        </LazyRows>
      </View>
    </View>
  )
}

function HiddenCount({ count }: { count: number }) {
  const styles = useStyles()
  // The grid renders this on its last tile in any case and leaves the check for zero to this
  // component. The overlay lets presses through, so pressing the number opens the image below it.
  if (count === 0) return null
  return (
    <View style={styles.more}>
      <AppText variant="heading" tone="onColor">
        +{count}
      </AppText>
    </View>
  )
}

interface FilePillProps {
  /**
   * Only these two fields are needed, so both a `FileEntry` and a local `Attachment` fit.
   */
  file: Pick<FileEntry, 'name' | 'mimeType'>
  onPress?: () => void
}

function FilePill({ file: { name, mimeType }, onPress }: FilePillProps) {
  const styles = useStyles()
  // Shared by both variants below, so that a pill looks the same before and after its file can be
  // opened.
  const content: ReactNode = (
    <>
      <FileBadge kind={fileKind(name, mimeType)} size={24} />
      <AppText variant="secondary" numberOfLines={1} ellipsizeMode="middle" style={{ flexShrink: 1 }}>
        {name}
      </AppText>
    </>
  )
  if (!onPress) return <View style={styles.pill}>{content}</View>
  return (
    <Pressable
      role="button"
      aria-label={name}
      onPress={onPress}
      style={({ pressed }) => [styles.pill, pressed && styles.pressed]}
    >
      {content}
    </Pressable>
  )
}

const TILE_SIZE = 108
/**
 * Two tiles and the gap between them: 216 plus `space.md`. A third tile doesn't fit and wraps to
 * the next row. If the size of a tile changes, this follows.
 */
const GRID_WIDTH = 2 * TILE_SIZE + space.md

/**
 * The overlay is a sibling of the image, not its child, so the image's `overflow` doesn't clip it.
 * It needs rounded corners of its own, or its dark corners would stick out.
 */
const ROUNDED = { borderRadius: radii.card, ...RADIUS_CURVE, overflow: 'hidden' } as const

/**
 * The message is aligned to the right at three levels: the row, the block inside it, and the
 * wrapped lines of the grid. An incomplete last line of tiles therefore also ends at the right
 * edge.
 */
const useStyles = themedStyles(colors => ({
  row: { paddingHorizontal: sizes.screenPadding, alignItems: 'flex-end' },
  block: { maxWidth: '85%', alignItems: 'flex-end', gap: space.md },
  grid: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    justifyContent: 'flex-end',
    maxWidth: GRID_WIDTH,
    gap: space.md,
  },
  photo: { ...panelBoxStyle(colors), overflow: 'hidden', width: 220, height: 168 },
  tile: { ...panelBoxStyle(colors), overflow: 'hidden', width: TILE_SIZE, height: TILE_SIZE },
  pressed: { opacity: 0.72 },
  more: {
    ...StyleSheet.absoluteFill,
    ...ROUNDED,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: 'rgba(0, 0, 0, 0.5)',
    pointerEvents: 'none',
  },
  pill: {
    flexDirection: 'row',
    alignItems: 'center',
    maxWidth: 240,
    minHeight: sizes.touch,
    gap: space.md,
    paddingHorizontal: space.lg,
    borderRadius: radii.card,
    ...RADIUS_CURVE,
    backgroundColor: colors.bubbleUser,
  },
}))
