// Shows the files of a message: images as tiles, videos with a play button, and all others as cards.
import { useState } from 'react'
import { Pressable, StyleSheet, View } from 'react-native'
import { useT } from '@/i18n'
import type { FileEntry } from '@/tarn/conversation/conversationTypes'
import { fileCaption } from '@/tarn/files/fileCaption'
import { fileKind } from '@/tarn/files/fileKind'
import { useAccessibilityValue } from '@/ui/accessibilityValue'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { RowButton } from '@/ui/choices/RowButton'
import { Icon } from '@/ui/icons/Icon'
import { IMAGE_BUTTON_ROLE } from '@/ui/imageButtonRole'
import { LazyRows } from '@/ui/lists/LazyRows'
import { AppText } from '@/ui/text/AppText'
import {
  panelBoxStyle,
  RADIUS_CURVE,
  radii,
  sizes,
  space,
  tabularNums,
  themedStyles,
  useColors,
} from '@/ui/theme/theme'
import { FileBadge } from './FileBadge'
import { InlineVideoCard } from './InlineVideoCard'
import { isImage, isVideo, openFile, openImages } from './openFile'
import { RemoteImage } from './RemoteImage'
import { useFilesFoundOnComputer } from './useFilesFoundOnComputer'
import { useExistingFiles, useMediaInfo } from './useMediaInfo'

/**
 * Sorts the files of a message into images, videos and others, and shows each group in its own
 * way. Files are first looked up on the computer, and of the others, only those that
 * useExistingFiles returns get a card. A press on a video or a card opens that file together with
 * the complete list, while a press on a tile opens the images alone. The only state kept here is
 * the number of tile columns and whether a long group is expanded.
 */
const TILE_SIZE = 92
/**
 * Upper limit for wide screens. On narrow ones, the measured number of columns is lower and
 * decides.
 */
const MAX_TILES = 4
const MAX_ROWS = 4

interface FileCardsProps {
  files: readonly FileEntry[]
  /** The files belong to a message from the user, so they are aligned with it. Default false. */
  own?: boolean
}

export function FileCards({ files: messageFiles, own = false }: FileCardsProps) {
  // Everything below has to use this list instead of the original one, because entries that name
  // the same file in two ways are merged here. Otherwise a file could appear twice.
  const files = useFilesFoundOnComputer(messageFiles)
  const images = files.filter(isImage)
  const videos = files.filter(isVideo)
  // Images and videos don't pass through this check. InlineVideoCard hides a missing video by
  // itself.
  const others = useExistingFiles(files.filter(file => !isImage(file) && !isVideo(file)))
  return (
    <View style={{ paddingHorizontal: sizes.screenPadding, gap: space.md }}>
      {images.length > 0 && <ImageTiles images={images} own={own} />}
      <LazyRows>
        {videos.map(file => (
          <InlineVideoCard key={file.id} file={file} own={own} onPress={() => openFile(file, files)} />
        ))}
      </LazyRows>
      {others.length === 1 && others[0] ? (
        <FileCard file={others[0]} onPress={file => openFile(file, files)} />
      ) : (
        others.length > 0 && <FileGroup files={others} onPress={file => openFile(file, files)} />
      )}
    </View>
  )
}

/**
 * Shows a single row of tiles. The layout callback counts how many fit: n tiles have only n - 1
 * gaps, so one gap is added to the width before dividing. With a gap of 8, a width of 292 gives
 * (292 + 8) / (92 + 8) = 3. At least one column remains, so that even a very narrow view has a
 * tile to press.
 */
function ImageTiles({ images, own }: { images: readonly FileEntry[]; own: boolean }) {
  const styles = useStyles()
  // Used for the first render, until the layout has been measured.
  const [columns, setColumns] = useState(3)
  // The tiles are the start of the full list, so the index of a tile is also the index of its
  // image in the viewer. Choosing the tiles in another way would open the wrong image.
  const shown = images.slice(0, Math.min(MAX_TILES, columns))
  // The image under the number isn't counted, since it is partly visible: 6 images in 3 columns
  // give +3.
  const hiddenCount = images.length - shown.length
  return (
    <View
      style={[styles.tiles, own && styles.own]}
      onLayout={({ nativeEvent }) =>
        setColumns(Math.max(1, Math.floor((nativeEvent.layout.width + space.md) / (TILE_SIZE + space.md))))
      }
    >
      {shown.map((file, i) => (
        <Pressable
          key={file.id}
          {...IMAGE_BUTTON_ROLE}
          aria-label={file.name}
          onPress={() => openImages(images, i, { asVersions: true })}
          style={({ pressed }) => [styles.tile, pressed && styles.pressed]}
        >
          <RemoteImage mediaRef={file.ref} label={file.name} style={StyleSheet.absoluteFill} />
          {hiddenCount > 0 && i === shown.length - 1 && (
            <View style={styles.more}>
              <AppText variant="heading" tone="onColor">
                +{hiddenCount}
              </AppText>
            </View>
          )}
        </Pressable>
      ))}
    </View>
  )
}

interface FilePressProps {
  onPress: (file: FileEntry) => void
}

function FileGroup({ files, onPress }: FilePressProps & { files: readonly FileEntry[] }) {
  const t = useT()
  const styles = useStyles()
  const [expanded, setExpanded] = useState(false)
  // Zero or negative for up to four files, which then have no button. It doesn't depend on the
  // expanded state, so the button stays to collapse the group again.
  const hiddenCount = files.length - MAX_ROWS
  return (
    <ChoiceCard>
      {files.slice(0, expanded ? files.length : MAX_ROWS).map(file => (
        <FileCard key={file.id} grouped file={file} onPress={onPress} />
      ))}
      {hiddenCount > 0 && (
        <RowButton
          role="button"
          aria-expanded={expanded}
          onPress={() => setExpanded(!expanded)}
          style={styles.footer}
        >
          <AppText variant="uiMedium" tone="inkSecondary">
            {expanded ? t('Show fewer') : t('Show {n} more', { n: hiddenCount })}
          </AppText>
        </RowButton>
      )}
    </ChoiceCard>
  )
}

interface FileCardProps extends FilePressProps {
  file: FileEntry
  /** The card is a row in a group of files. Default false. */
  grouped?: boolean
}

/**
 * Serves both as a card of its own and as a row of FileGroup. In a group it leaves out its box
 * style, because ChoiceCard surrounds all the rows.
 */
function FileCard({ file, onPress, grouped = false }: FileCardProps) {
  const styles = useStyles()
  const { inkHint } = useColors()
  const info = useMediaInfo(file)
  const { name } = file
  const kind = fileKind(name, file.mimeType)
  // The details may not be there yet, so the caption has to work without a size and is computed
  // again when they arrive.
  const caption = fileCaption(file, info?.size)
  // The two sets of props belong together: one goes on the button and the other on the caption
  // text.
  const accessibility = useAccessibilityValue(caption)
  return (
    <RowButton
      role="button"
      aria-label={name}
      {...accessibility.rowProps}
      onPress={() => onPress(file)}
      style={[styles.file, !grouped && styles.card]}
    >
      <FileBadge kind={kind} />
      <View style={{ flex: 1 }}>
        <AppText variant="uiMedium" numberOfLines={1} ellipsizeMode="middle">
          {name}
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
    </RowButton>
  )
}

/**
 * The tile clips its content, because the image and the dark layer with the number fill it
 * completely and would otherwise cover the rounded corners.
 */
const useStyles = themedStyles(colors => ({
  tiles: { flexDirection: 'row', gap: space.md },
  own: { justifyContent: 'flex-end' },
  tile: { width: TILE_SIZE, height: TILE_SIZE, borderRadius: 16, ...RADIUS_CURVE, overflow: 'hidden' },
  more: {
    ...StyleSheet.absoluteFill,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: 'rgba(0, 0, 0, 0.5)',
  },
  file: { flexDirection: 'row', alignItems: 'center', gap: space.lg, padding: space.lg },
  card: panelBoxStyle(colors, radii.composer),
  footer: { minHeight: sizes.touch, alignItems: 'center', justifyContent: 'center' },
  pressed: { opacity: 0.7 },
}))
