// A to-do in the list: ticked off on its left, opened by its words.

import type { Todo } from '@tarn/shared/automations/todo'
import { memo } from 'react'
import { Pressable, View } from 'react-native'
import { RowButton } from '@/ui/choices/RowButton'
import { Icon } from '@/ui/icons/Icon'
import { PRESSED } from '@/ui/pressed'
import { useSpokenValue } from '@/ui/spokenValue'
import { AppText } from '@/ui/text/AppText'
import { radii, sizes, space, square, themedStyles, useColors } from '@/ui/theme/theme'

interface TodoRowProps {
  todo: Todo
  detail: string
  late: boolean
  onToggle: (todo: Todo) => void
  onOpen: (todo: Todo) => void
}

export const TodoRow = memo(function TodoRow({ todo, detail, late, onToggle, onOpen }: TodoRowProps) {
  const styles = useStyles()
  const { inkHint, onColor } = useColors()
  const isDone = Boolean(todo.completedAt)
  const spoken = useSpokenValue(detail)
  return (
    <View style={styles.row}>
      <Pressable
        role="checkbox"
        aria-checked={isDone}
        aria-label={todo.title}
        hitSlop={space.md}
        onPress={() => onToggle(todo)}
        style={({ pressed }) => [styles.tick, pressed && PRESSED]}
      >
        <View style={[styles.box, isDone && styles.ticked]}>
          {isDone && <Icon name="check" size={14} strokeWidth={2.5} color={onColor} />}
        </View>
      </Pressable>
      <RowButton
        role="button"
        aria-label={todo.title}
        {...spoken.row}
        onPress={() => onOpen(todo)}
        style={styles.open}
      >
        <View style={styles.words}>
          <AppText tone={isDone ? 'inkSecondary' : 'ink'} numberOfLines={1} style={isDone && styles.struck}>
            {todo.title}
          </AppText>
          {detail ? (
            <AppText
              {...spoken.value}
              variant="caption"
              tone={late ? 'deletions' : 'inkSecondary'}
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

const BOX = 22

const useStyles = themedStyles(colors => ({
  row: { flexDirection: 'row', alignItems: 'stretch' },
  tick: { width: sizes.touch, alignItems: 'center', justifyContent: 'center', paddingLeft: space.md },
  box: { ...square(BOX), borderWidth: 1.5, borderColor: colors.inkHint, borderRadius: radii.pill },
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
  words: { flex: 1, minWidth: 0, paddingVertical: space.sm },
  struck: { textDecorationLine: 'line-through' },
}))
