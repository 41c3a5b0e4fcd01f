// The row of a changed file: a checkbox to stage it, its name and status, and how many lines were added and removed.
import { useRouter } from 'expo-router'
import { Pressable, View } from 'react-native'
import { useDiffTheme } from '@/features/code/diffRowColors'
import { useT } from '@/i18n'
import type { WorkingTreeFile } from '@/tarn/methods/gitMethods'
import { useAccessibilityValue } from '@/ui/accessibilityValue'
import { RowButton } from '@/ui/choices/RowButton'
import { FileTypeIcon } from '@/ui/files/FileTypeIcon'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { PRESSED_STYLE } from '@/ui/pressedStyle'
import { AppText } from '@/ui/text/AppText'
import { MONO_FONT } from '@/ui/text/fonts'
import { sizes, space, tabularNums, themedStyles, useColors } from '@/ui/theme/theme'
import { splitPath } from '../splitPath'
import { buildDiffLines } from './buildDiffLines'
import { ChangedLineCounts, STATUS_LETTER } from './ChangedLineCounts'
import { cacheDiffAndGetId } from './diffCache'
import { isFullyStaged } from './useStaging'

/**
 * Renders one changed file as two separate touch targets: a checkbox that stages or unstages it,
 * and a row that opens its diff. The checkbox only reports the tap, and the parent decides what to
 * do from the file's current staging state. Opening a diff tells the parent first, then builds the
 * lines, stores them in the cache and navigates with the resulting id.
 */
interface StageCheckboxProps {
  file: WorkingTreeFile
  onToggle: () => void
}

interface FileChangeProps extends StageCheckboxProps {
  /** Called when the user opens the diff. */
  onOpen: () => void
}

export function FileChange({ file, onToggle, onOpen }: FileChangeProps) {
  const styles = useStyles()
  const router = useRouter()
  const { status } = useDiffTheme()
  const { inkHint } = useColors()
  const { name, dir } = splitPath(file.relative)
  const letter = STATUS_LETTER[file.status]
  // Gives screen readers the counts and the letter as one value, such as "+3 -1 M". Unlike the
  // visible counts, it also includes zeros.
  const accessibility = useAccessibilityValue(`+${file.additions} -${file.deletions} ${letter}`)
  // A file without changed lines can still have something to show if `became` or `movedFrom` is
  // set. With none of these, the row is disabled and has no chevron, but the checkbox keeps
  // working.
  const hasDiff = file.lines.length > 0 || Boolean(file.became || file.movedFrom)
  // The cache entry is a copy of the file in which `lines` is replaced by the result of
  // `buildDiffLines`, so the file held by the list isn't changed. Only the id travels in the
  // route, which keeps the diff itself out of the parameters.
  const open = () => {
    onOpen()
    router.push({
      pathname: '/diff',
      params: { id: cacheDiffAndGetId({ ...file, lines: buildDiffLines(file) }) },
    })
  }
  return (
    <View style={styles.row}>
      <StageCheckbox file={file} name={name} onToggle={onToggle} />
      <RowButton
        role="button"
        aria-label={file.relative}
        {...accessibility.rowProps}
        disabled={!hasDiff}
        onPress={open}
        style={styles.file}
      >
        <FileTypeIcon name={name} isDir={false} size={sizes.iconSm} />
        <View style={styles.names}>
          <AppText tone="ink" numberOfLines={1}>
            {name}
          </AppText>
          <AppText variant="caption" tone="muted" numberOfLines={1}>
            {dir || '/'}
          </AppText>
        </View>
        <View {...accessibility.valueProps} style={styles.changed}>
          <AppText variant="caption" style={tabularNums}>
            <ChangedLineCounts counts={file} />
          </AppText>
          <AppText variant="caption" style={[styles.letter, { color: status[file.status] }]}>
            {letter}
          </AppText>
        </View>
        <View style={{ width: 16 }}>{hasDiff && <Icon name="chevronRight" size={16} color={inkHint} />}</View>
      </RowButton>
    </View>
  )
}

/**
 * Has three states. A fully staged file is checked and shows a check mark, a partly staged one is
 * "mixed" and shows a minus, and an unstaged one is an empty box. The label follows the next
 * action, so a mixed box still says "Stage".
 */
function StageCheckbox({ file, name, onToggle }: StageCheckboxProps & { name: string }) {
  const t = useT()
  const styles = useStyles()
  const { paper } = useColors()
  const isChecked = isFullyStaged(file)
  return (
    <Pressable
      role="checkbox"
      aria-checked={isChecked || (file.staged && 'mixed')}
      aria-label={isChecked ? t('Unstage {name}', { name }) : t('Stage {name}', { name })}
      onPress={() => {
        haptics.selection()
        onToggle()
      }}
      style={({ pressed }) => [styles.touch, pressed && PRESSED_STYLE]}
    >
      <View style={[styles.box, file.staged && styles.checked]}>
        {file.staged && (
          <Icon name={isChecked ? 'check' : 'minus'} size={12} color={paper} strokeWidth={2.5} />
        )}
      </View>
    </Pressable>
  )
}

/**
 * Also part of the width of the touch area, which adds the left padding of the row and the gap to
 * the file name. The target thus reaches the row's left edge and is much larger than the visible
 * box.
 */
const CHECKBOX_SIZE = 20

/**
 * `minWidth: 0` on `file` and `names` lets long names shrink to one cut-off line instead of
 * pushing the counts out of the row. The fixed width of `letter` keeps the status letters aligned
 * from row to row.
 */
const useStyles = themedStyles(colors => ({
  row: { flexDirection: 'row', alignItems: 'center' },
  touch: {
    width: space.xl + CHECKBOX_SIZE + space.md,
    minHeight: sizes.row + space.md,
    justifyContent: 'center',
    paddingLeft: space.xl,
  },
  box: {
    width: CHECKBOX_SIZE,
    height: CHECKBOX_SIZE,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 1.5,
    borderColor: colors.faint,
    borderRadius: 6,
  },
  checked: { borderColor: colors.ink, backgroundColor: colors.ink },
  file: {
    flex: 1,
    minWidth: 0,
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.md,
    minHeight: sizes.row,
    paddingVertical: space.sm,
    paddingLeft: space.xs,
    paddingRight: space.xl,
  },
  names: { flex: 1, minWidth: 0 },
  changed: { flexDirection: 'row', alignItems: 'center', gap: space.md },
  letter: { width: 14, fontFamily: MONO_FONT, textAlign: 'center' },
}))
