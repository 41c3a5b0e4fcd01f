// The rows of a project's files: of the tree, and of what a search found.
import { memo } from 'react'
import { ActivityIndicator, View } from 'react-native'
import { useT } from '@/i18n'
import { spokenTogether } from '@/i18n/spokenTogether'
import type { NamedFile } from '@/tarn/methods/files'
import type { ContentMatch } from '@/tarn/words/git'
import { RowButton, type RowButtonProps } from '@/ui/choices/RowButton'
import { FileTypeIcon } from '@/ui/files/FileTypeIcon'
import { Icon } from '@/ui/icons/Icon'
import { CardPart, type CardPlace } from '@/ui/lists/CardPart'
import { AppText } from '@/ui/text/AppText'
import { MONO_FONT } from '@/ui/text/fonts'
import { LineEnd } from '@/ui/text/LineEnd'
import { sizes, space, themedStyles, useColors } from '@/ui/theme/theme'
import type { FileTreeRow } from './folderTree'

/**
 * Space at the left and right edge of a row. Indents are added to the left one.
 */
const EDGE = 16
const STEP = 16
/** Further down, as in many an Android project, whole steps would leave the names no room. */
const WHOLE_STEPS = 8
/**
 * Replaces `STEP` for each level beyond `WHOLE_STEPS`, so deeper rows still move to the right, but
 * slowly.
 */
const SMALL_STEP = 4
/**
 * Used for the icon's box as well as in `lineAt`. The divider lines up with the names only while
 * both use the same width.
 */
const ICON = 18
const GAP = 10
/** At the text size that the layouts are made for. */
export const TREE_ROW = sizes.touch

/**
 * The two terms split the depth at `WHOLE_STEPS`. Depth 2 gives 16 + 32 + 0 = 48, and depth 10
 * gives 16 + 128 + 8 = 152. `Math.max` keeps the second term at zero for shallow rows.
 */
const indentOf = (depth: number) =>
  EDGE + STEP * Math.min(depth, WHOLE_STEPS) + SMALL_STEP * Math.max(0, depth - WHOLE_STEPS)

/** Where the line above a row begins: under the text of the one before. */
export const lineAt = (depth: number) => indentOf(depth) + ICON + GAP

interface TreeRowProps extends CardPlace {
  row: FileTreeRow
  height: number
  onPress: (row: FileTreeRow) => void
}

/**
 * `memo` skips rows whose props are unchanged, so it only helps if the caller keeps `row` and
 * `onPress` identical between renders. `onPress` receives the row, which lets one function serve
 * the whole list.
 */
export const TreeRow = memo(function TreeRow({ row, height, onPress, first, last }: TreeRowProps) {
  const { muted } = useColors()
  const styles = useStyles()
  const { entry, depth, expanded, loading, error } = row
  // The first row gets no divider inset, as there is no row above it. `aria-expanded` is set only
  // on folders, so files aren't announced as collapsible. The spinner takes the place of the icon
  // inside a box of fixed size, which keeps the name from moving while a folder loads.
  return (
    <CardPart first={first} last={last} lineFrom={first ? undefined : lineAt(depth)}>
      <Pressed
        aria-label={entry.name}
        {...(entry.isDir && { 'aria-expanded': expanded })}
        onPress={() => onPress(row)}
        style={[styles.row, { height, paddingLeft: indentOf(depth) }]}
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
      </Pressed>
    </CardPart>
  )
})

export function MatchRow({ file, onPress }: { file: NamedFile; onPress: () => void }) {
  const styles = useStyles()
  // Cuts off the name and the slash before it, so the path has to end with the name: `src/a.ts`
  // without 5 characters is `src`. For a file at the top level, such as `a.ts`, the result is
  // empty and no folder is shown.
  const folder = file.path.slice(0, -file.name.length - 1)
  return (
    <Pressed aria-label={file.path} onPress={onPress} style={[styles.row, styles.hit]}>
      <FileTypeIcon name={file.name} isDir={false} />
      <AppText numberOfLines={1} style={{ flexShrink: 1 }}>
        {file.name}
      </AppText>
      {folder !== '' && (
        <LineEnd variant="secondary" tone="muted" style={{ flex: 1, minWidth: 60 }}>
          {folder}
        </LineEnd>
      )}
    </Pressed>
  )
}

export function LineRow({ match, onPress }: { match: ContentMatch; onPress: () => void }) {
  const t = useT()
  const styles = useStyles()
  const line = t('line {n}', { n: match.line })
  // The label combines the file name and line number. The matched text is left out of it. The row
  // has only a minimum height, so it can grow when that text takes two lines.
  return (
    <Pressed
      aria-label={spokenTogether(t, match.name, line)}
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
    </Pressed>
  )
}

/**
 * `props` comes last, so a row can replace the role or the ripple.
 */
function Pressed(props: RowButtonProps) {
  const { selection } = useColors()
  return <RowButton role="button" android_ripple={{ color: selection }} {...props} />
}

/**
 * `row` sets no left padding: `TreeRow` adds its indent, and the search rows take theirs from
 * `hit`. `lines` has to follow `row` in a style array, because it overrides `alignItems`.
 */
const useStyles = themedStyles(() => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: GAP, paddingRight: EDGE },
  icon: { width: ICON, height: ICON, alignItems: 'center', justifyContent: 'center' },
  name: { flex: 1 },
  hit: { minHeight: sizes.touch, paddingLeft: EDGE },
  lines: { alignItems: 'flex-start', paddingVertical: space.lg },
}))
