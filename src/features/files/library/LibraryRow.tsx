// The row of a file in the library, with a menu of actions.
import { memo } from 'react'
import { View } from 'react-native'
import { FileBadge } from '@/features/media/FileBadge'
import { isImage } from '@/features/media/openFile'
import { RemoteImage } from '@/features/media/RemoteImage'
import { FileReloadKeyContext } from '@/features/media/useMediaSource'
import { useT } from '@/i18n'
import { fileCaption } from '@/tarn/files/fileCaption'
import { fileKind } from '@/tarn/files/fileKind'
import type { LibraryRow as LibraryEntry } from '@/tarn/words/fileLibrary'
import { useAccessibilityValue } from '@/ui/accessibilityValue'
import { RowButton } from '@/ui/choices/RowButton'
import { Icon } from '@/ui/icons/Icon'
import { ListCardRow, type RowPositionInCard } from '@/ui/lists/ListCardRow'
import { ChoiceMenu } from '@/ui/menus/ChoiceMenu'
import type { ChoiceSection } from '@/ui/menus/menuSections'
import { AppText } from '@/ui/text/AppText'
import { RADIUS_CURVE, radii, sizes, space, tabularNums, themedStyles, useColors } from '@/ui/theme/theme'

/**
 * Height at the normal font size. LibraryScreen multiplies it by the font scale and passes the
 * result as `height`.
 */
export const LIBRARY_ROW_HEIGHT = 64
/**
 * Size of both the picture and the badge, so names line up whichever is shown. The divider's inset
 * adds it to the padding before it and the gap after it, so the line begins where the text begins.
 */
const IMAGE_SIZE = 44

interface LibraryRowProps extends RowPositionInCard {
  entry: LibraryEntry
  /**
   * The row is exactly this high, and its name and caption are cut to one line each to fit.
   */
  height: number
  /**
   * Called on each render of the row, not when the menu opens, so it should be quick and have no
   * side effects.
   */
  getActions: (entry: LibraryEntry) => ChoiceSection[]
  onOpen: (entry: LibraryEntry) => void
}

/**
 * `memo` skips a render only if all props are identical, so a new function for `getActions` or
 * `onOpen` renders the row again even when the entry is the same.
 */
export const LibraryRow = memo(function LibraryRow({
  entry,
  height,
  getActions,
  onOpen,
  ...rowPosition
}: LibraryRowProps) {
  const t = useT()
  const styles = useStyles()
  const { muted, warning } = useColors()
  // `updatedAt` serves as the reload key around the picture, so the key changes when the file
  // does, even if its `ref` stays the same.
  const { name, available, favorite } = entry
  // A file that isn't available says so here instead of showing its details. It also gets a badge
  // in place of its picture and can't be opened, but its menu keeps working, so it can still be
  // renamed, moved or deleted.
  const caption = available ? fileCaption(entry) : t('Not on this computer')
  // Splits the caption's accessibility between the button and the text: `rowProps` go on the
  // button, whose label is just the name, and `valueProps` on the caption itself. Both must come
  // from the same call.
  const accessibility = useAccessibilityValue(caption)
  return (
    <ListCardRow
      {...rowPosition}
      dividerInset={rowPosition.first ? undefined : space.lg + IMAGE_SIZE + space.lg}
    >
      <View style={[styles.row, { height }]}>
        <RowButton
          role="button"
          aria-label={name}
          {...accessibility.rowProps}
          disabled={!available}
          aria-disabled={!available}
          onPress={() => onOpen(entry)}
          style={styles.file}
        >
          {available && isImage(entry) ? (
            <FileReloadKeyContext value={String(entry.updatedAt)}>
              <RemoteImage mediaRef={entry.ref} label={name} style={styles.picture} />
            </FileReloadKeyContext>
          ) : (
            <FileBadge kind={fileKind(name, entry.mimeType)} size={IMAGE_SIZE} />
          )}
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
          {favorite && <Icon name="star" size={sizes.iconSmall} color={warning} />}
        </RowButton>
        <ChoiceMenu
          label={t('Actions for {name}', { name })}
          title={name}
          sections={getActions(entry)}
          style={styles.menu}
        >
          <Icon name="more" size={sizes.icon} color={muted} />
        </ChoiceMenu>
      </View>
    </ListCardRow>
  )
})

/**
 * `stretch` makes the button and the menu as high as the row, which leaves no dead strip above or
 * below them. The button takes the width that the menu's fixed width leaves.
 */
const useStyles = themedStyles(() => ({
  row: { flexDirection: 'row', alignItems: 'stretch' },
  file: { flex: 1, flexDirection: 'row', alignItems: 'center', gap: space.lg, paddingLeft: space.lg },
  picture: { width: IMAGE_SIZE, height: IMAGE_SIZE, borderRadius: radii.card, ...RADIUS_CURVE },
  menu: { width: sizes.row, alignItems: 'center', justifyContent: 'center' },
}))
