// Rows for a project's files: entries of the folder tree, and search results.
import { memo } from 'react'
import { ActivityIndicator, View } from 'react-native'
import { useT } from '@/i18n'
import { joinAccessibilityLabel } from '@/i18n/joinAccessibilityLabel'
import type { FileNameMatch } from '@/tarn/methods/fileMethods'
import type { ContentMatch } from '@/tarn/words/gitAndSearchResults'
import { RowButton, type RowButtonProps } from '@/ui/choices/RowButton'
import { FileTypeIcon } from '@/ui/files/FileTypeIcon'
import { Icon } from '@/ui/icons/Icon'
import { ListCardRow, type RowPositionInCard } from '@/ui/lists/ListCardRow'
import { AppText } from '@/ui/text/AppText'
import { MONO_FONT } from '@/ui/text/fonts'
import { TextTruncatedAtStart } from '@/ui/text/TextTruncatedAtStart'
import { sizes, space, themedStyles, useColors } from '@/ui/theme/theme'
import type { FileTreeRow } from './folderTree'

/**
 * Padding at both sides of a row. In the tree, the indent for the depth is added on the left.
 */
const ROW_PADDING = 16
const INDENT = 16
/**
 * Folders below this depth are indented less, to leave space for their names. Many Android projects are nested that
 * deeply.
 */
const MAX_FULL_INDENTS = 8
/**
 * Keeps levels below `MAX_FULL_INDENTS` distinguishable, at a quarter of the normal width.
 */
const SMALL_INDENT = 4
/**
 * The icon's box and `treeRowDividerInset` share this width and `ICON_GAP`. If one of them used
 * another value, dividers would no longer start where the names do.
 */
const ICON_SIZE = 18
const ICON_GAP = 10
/** At the default text size. */
export const FILE_TREE_ROW_HEIGHT = sizes.touch

/**
 * Up to depth 8, only the first product grows; after that, only the second. Depth 8 gives 16 + 128
 * = 144 and depth 9 gives 148. Without `Math.max`, shallow rows would get a negative second term
 * and move to the left.
 */
const rowIndent = (depth: number) =>
  ROW_PADDING +
  INDENT * Math.min(depth, MAX_FULL_INDENTS) +
  SMALL_INDENT * Math.max(0, depth - MAX_FULL_INDENTS)

/** Left edge of the divider above a row. It starts where the names do. */
export const treeRowDividerInset = (depth: number) => rowIndent(depth) + ICON_SIZE + ICON_GAP

/**
 * `height` is passed in rather than fixed here, since `FILE_TREE_ROW_HEIGHT` only applies to the
 * default text size.
 */
interface TreeEntryRowProps extends RowPositionInCard {
  row: FileTreeRow
  height: number
  onPress: (row: FileTreeRow) => void
}

/**
 * Rendered again only when a prop changes by identity. A `row` object that is mutated in place
 * would therefore keep its old spinner, arrow or error on screen, and a new `onPress` function on
 * each render would make `memo` useless.
 */
export const TreeEntryRow = memo(function TreeEntryRow({
  row,
  height,
  onPress,
  first,
  last,
}: TreeEntryRowProps) {
  const { muted } = useColors()
  const styles = useStyles()
  const { entry, depth, expanded, loading, error } = row
  // The first row has no divider inset, because nothing is above it. Only folders get
  // `aria-expanded` and the arrow, which turns by 90 degrees when open. An error takes at most
  // half of the width, so that the name remains readable beside it.
  return (
    <ListCardRow first={first} last={last} dividerInset={first ? undefined : treeRowDividerInset(depth)}>
      <PressableRow
        aria-label={entry.name}
        {...(entry.isDir && { 'aria-expanded': expanded })}
        onPress={() => onPress(row)}
        style={[styles.row, { height, paddingLeft: rowIndent(depth) }]}
      >
        <View style={styles.icon}>
          {loading ? (
            <ActivityIndicator size="small" color={muted} />
          ) : (
            <FileTypeIcon name={entry.name} isDir={entry.isDir} />
          )}
        </View>
        <AppText numberOfLines={1} style={styles.name}>
          {entry.name}
        </AppText>
        {error && (
          <AppText variant="caption" tone="muted" numberOfLines={1} style={{ maxWidth: '50%' }}>
            {error}
          </AppText>
        )}
        {entry.isDir && (
          <View style={{ transform: [{ rotate: expanded ? '90deg' : '0deg' }] }}>
            <Icon name="chevronRight" size={16} color={muted} />
          </View>
        )}
      </PressableRow>
    </ListCardRow>
  )
})

/** A file whose name matches the search. */
export function MatchRow({ file, onPress }: { file: FileNameMatch; onPress: () => void }) {
  const styles = useStyles()
  // The extra 1 removes the slash: `docs/b.md` without 5 characters is `docs`. For `b.md` alone,
  // the cut is longer than the path, which gives an empty string, and the folder is left out. This
  // relies on `path` ending with `name`.
  const folder = file.path.slice(0, -file.name.length - 1)
  return (
    <PressableRow aria-label={file.path} onPress={onPress} style={[styles.row, styles.hit]}>
      <FileTypeIcon name={file.name} isDir={false} />
      <AppText numberOfLines={1} style={{ flexShrink: 1 }}>
        {file.name}
      </AppText>
      {folder !== '' && (
        <TextTruncatedAtStart variant="secondary" tone="muted" style={{ flex: 1, minWidth: 60 }}>
          {folder}
        </TextTruncatedAtStart>
      )}
    </PressableRow>
  )
}

/** A line that matches the search, with the name of its file. */
export function LineRow({ match, onPress }: { match: ContentMatch; onPress: () => void }) {
  const t = useT()
  const styles = useStyles()
  const line = t('line {n}', { n: match.line })
  // The label names the file and the line, but not the matched text. `lines` is last in the style
  // array because it must override the centering from `row`: the icon then stays at the top beside
  // a text of several lines.
  return (
    <PressableRow
      aria-label={joinAccessibilityLabel(t, match.name, line)}
      onPress={onPress}
      style={[styles.row, styles.hit, styles.lines]}
    >
      <FileTypeIcon name={match.name} isDir={false} />
      <View style={{ flex: 1, gap: space.xxs }}>
        <View style={{ flexDirection: 'row', alignItems: 'baseline', gap: space.md }}>
          <AppText numberOfLines={1} style={{ flexShrink: 1 }}>
            {match.name}
          </AppText>
          <AppText variant="caption" tone="muted" numberOfLines={1} style={{ flexShrink: 0 }}>
            {line}
          </AppText>
        </View>
        <AppText variant="code" tone="inkSecondary" numberOfLines={2} style={{ fontFamily: MONO_FONT }}>
          {match.text}
        </AppText>
      </View>
    </PressableRow>
  )
}

/**
 * Gives all rows in this file the same role and press color. Both can be overridden, as `props` is
 * spread after them.
 */
function PressableRow(props: RowButtonProps) {
  const { selection } = useColors()
  return <RowButton role="button" android_ripple={{ color: selection }} {...props} />
}

/**
 * `row` leaves out the left padding, so each use has to supply it: tree entries through
 * `rowIndent`, search results through `hit`. `hit` sets a minimum height instead of a fixed one,
 * so results can grow with their text.
 */
const useStyles = themedStyles(() => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: ICON_GAP, paddingRight: ROW_PADDING },
  icon: { width: ICON_SIZE, height: ICON_SIZE, alignItems: 'center', justifyContent: 'center' },
  name: { flex: 1 },
  hit: { minHeight: sizes.touch, paddingLeft: ROW_PADDING },
  lines: { alignItems: 'flex-start', paddingVertical: space.lg },
}))
