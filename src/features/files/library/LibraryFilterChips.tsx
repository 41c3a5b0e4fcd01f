// Buttons that select which part of the library is shown.
import { Pressable } from 'react-native'
import { useT } from '@/i18n'
import type { LibraryFilter, LibraryFolderRow } from '@/tarn/words/fileLibrary'
import { Icon } from '@/ui/icons/Icon'
import { LazyRows } from '@/ui/lists/LazyRows'
import { ScrollView } from '@/ui/lists/ScrollView'
import { PRESSED_STYLE } from '@/ui/pressedStyle'
import { AppText } from '@/ui/text/AppText'
import { sizes, space, tabularNums, themedStyles, useColors } from '@/ui/theme/theme'
import { toggleProps } from '@/ui/toggleProps'

/**
 * Turns a filter into a string, because two filter objects with the same content aren't equal
 * under `===`. The prefix keeps folders apart from the fixed filters: a folder with the id “trash”
 * becomes “folder:trash”, not “trash”. The same string is the key of the chip, so folder ids must
 * be unique.
 */
const filterKey = (filter: LibraryFilter) => (filter.kind === 'folder' ? `folder:${filter.id}` : filter.kind)

interface LibraryFilterChipsProps {
  filter: LibraryFilter
  folders: readonly LibraryFolderRow[]
  /** The trash contains files, or is being shown. */
  shouldShowTrash: boolean
  /**
   * Also called when the selected chip is pressed again. The chips keep no selection of their own,
   * so the parent has to pass the new filter back as `filter`.
   */
  onSelect: (filter: LibraryFilter) => void
  onNewFolder: () => void
}

export function LibraryFilterChips({
  filter,
  folders,
  shouldShowTrash,
  onSelect,
  onNewFolder,
}: LibraryFilterChipsProps) {
  const t = useT()
  const styles = useStyles()
  const { ink } = useColors()
  // The order here is the order on screen. Folders alone have a count, and it is compared with
  // undefined rather than tested for truth, so an empty folder still shows 0. Screen readers hear
  // the label and count together, such as “Invoices 3”.
  const chips: { label: string; count?: number; to: LibraryFilter }[] = [
    { label: t('All files'), to: { kind: 'all' } },
    { label: t('Favorites'), to: { kind: 'favorites' } },
    ...folders.map(({ id, title, count }) => ({ label: title, count, to: { kind: 'folder', id } as const })),
    ...(shouldShowTrash ? [{ label: t('Trash'), to: { kind: 'trash' } as const }] : []),
  ]
  return (
    <ScrollView
      horizontal
      showsHorizontalScrollIndicator={false}
      style={styles.strip}
      contentContainerStyle={styles.chips}
    >
      <LazyRows>
        {chips.map(({ label, count, to }) => {
          const isSelected = filterKey(to) === filterKey(filter)
          // The chosen chip is filled with the ink color, so its text has to change to the paper
          // color to stay readable.
          const tone = isSelected ? 'paper' : 'ink'
          // False for the other chips, which a style array ignores.
          const weight = isSelected && { fontWeight: '500' as const }
          return (
            <Pressable
              key={filterKey(to)}
              role="button"
              aria-label={count === undefined ? label : `${label} ${count}`}
              {...toggleProps(isSelected)}
              hitSlop={space.xs}
              onPress={() => onSelect(to)}
              style={({ pressed }) => [styles.chip, isSelected && styles.chosen, pressed && PRESSED_STYLE]}
            >
              <AppText variant="secondary" tone={tone} numberOfLines={1} style={[{ flexShrink: 1 }, weight]}>
                {label}
              </AppText>
              {count !== undefined && (
                <AppText variant="secondary" tone={tone} style={[tabularNums, weight]}>
                  {count}
                </AppText>
              )}
            </Pressable>
          )
        })}
      </LazyRows>
      <Pressable
        role="button"
        aria-label={t('New folder')}
        hitSlop={space.xs}
        onPress={onNewFolder}
        style={({ pressed }) => [styles.chip, styles.add, pressed && PRESSED_STYLE]}
      >
        <Icon name="add" size={sizes.iconSmall} color={ink} />
      </Pressable>
    </ScrollView>
  )
}

/**
 * Also the width of the button for a new folder. With a radius of half the height, 18, that button
 * is a circle and the chips have round ends.
 */
const CHIP_HEIGHT = 36

/**
 * The strip's negative margin lets chips scroll to the edges of the screen, and the equal padding
 * inside keeps the first one in line with the page; change both together. `flexGrow: 0` stops the
 * strip from taking spare height. A chip is at most 220 wide, and since its label may shrink, a
 * long folder title is cut off before the count.
 */
const useStyles = themedStyles(colors => ({
  strip: { flexGrow: 0, marginHorizontal: -sizes.screenPadding },
  chips: { gap: space.md, paddingHorizontal: sizes.screenPadding, paddingVertical: space.xs },
  chip: {
    height: CHIP_HEIGHT,
    maxWidth: 220,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: space.xs,
    paddingHorizontal: space.xl,
    borderWidth: 1,
    borderColor: colors.hairline,
    borderRadius: CHIP_HEIGHT / 2,
    backgroundColor: colors.panel,
  },
  chosen: { borderColor: colors.ink, backgroundColor: colors.ink },
  add: { width: CHIP_HEIGHT, alignItems: 'center', paddingHorizontal: 0 },
}))
