// A to-do in the list. The checkbox marks it as done. Pressing the text opens its details.

import type { Todo } from '@tarn/shared/automations/todo'
import { memo } from 'react'
import { Pressable, View } from 'react-native'
import { useAccessibilityValue } from '@/ui/accessibilityValue'
import { RowButton } from '@/ui/choices/RowButton'
import { Icon } from '@/ui/icons/Icon'
import { PRESSED_STYLE } from '@/ui/pressedStyle'
import { AppText } from '@/ui/text/AppText'
import { centeredSquareStyle, radii, sizes, space, themedStyles, useColors } from '@/ui/theme/theme'

interface TodoRowProps {
  todo: Todo
  /**
   * May be empty, and then the row shows the title alone.
   */
  detail: string
  isOverdue: boolean
  onToggle: (todo: Todo) => void
  onOpen: (todo: Todo) => void
}

export const TodoRow = memo(function TodoRow({ todo, detail, isOverdue, onToggle, onOpen }: TodoRowProps) {
  const styles = useStyles()
  const { inkHint, onColor } = useColors()
  // A to-do has no flag of its own for this: a completion time means done, and an empty or absent
  // one means open.
  const isDone = Boolean(todo.completedAt)
  // The button's label is only the title, and a label replaces the content for screen readers. The
  // detail therefore has to reach them separately, through `rowProps` and `valueProps`.
  const accessibility = useAccessibilityValue(detail)
  return (
    <View style={styles.row}>
      <Pressable
        role="checkbox"
        aria-checked={isDone}
        aria-label={todo.title}
        hitSlop={space.md}
        onPress={() => onToggle(todo)}
        style={({ pressed }) => [styles.tick, pressed && PRESSED_STYLE]}
      >
        <View style={[styles.box, isDone && styles.ticked]}>
          {isDone && <Icon name="check" size={14} strokeWidth={2.5} color={onColor} />}
        </View>
      </Pressable>
      <RowButton
        role="button"
        aria-label={todo.title}
        {...accessibility.rowProps}
        onPress={() => onOpen(todo)}
        style={styles.open}
      >
        <View style={styles.texts}>
          <AppText tone={isDone ? 'inkSecondary' : 'ink'} numberOfLines={1} style={isDone && styles.struck}>
            {todo.title}
          </AppText>
          {detail ? (
            <AppText
              {...accessibility.valueProps}
              variant="caption"
              tone={isOverdue ? 'deletions' : 'inkSecondary'}
              numberOfLines={1}
            >
              {detail}
            </AppText>
          ) : null}
        </View>
        <Icon name="chevronRight" size={sizes.iconSm} color={inkHint} />
      </RowButton>
    </View>
  )
})

/**
 * With the border of 1.5 on both sides this leaves 19 inside, enough for the check icon of 14.
 */
const CHECKBOX_SIZE = 22

/**
 * `tick` is wider than the visible box and stretches to the height of the row, which makes the
 * checkbox easier to hit. `minWidth: 0` lets the texts shrink below their natural width, so that a
 * long title is cut off instead of pushing the chevron out.
 */
const useStyles = themedStyles(colors => ({
  row: { flexDirection: 'row', alignItems: 'stretch' },
  tick: { width: sizes.touch, alignItems: 'center', justifyContent: 'center', paddingLeft: space.md },
  box: {
    ...centeredSquareStyle(CHECKBOX_SIZE),
    borderWidth: 1.5,
    borderColor: colors.inkHint,
    borderRadius: radii.pill,
  },
  ticked: { borderColor: colors.accent, backgroundColor: colors.accent },
  open: {
    flex: 1,
    minWidth: 0,
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.md,
    minHeight: sizes.row,
    paddingHorizontal: space.md,
    paddingRight: space.xl,
  },
  texts: { flex: 1, minWidth: 0, paddingVertical: space.sm },
  struck: { textDecorationLine: 'line-through' },
}))
