// A choice between a few short words, side by side.
import { Pressable, View } from 'react-native'
import { haptics } from '@/ui/haptics'
import { PRESSED_STYLE } from '@/ui/pressedStyle'
import { AppText } from '@/ui/text/AppText'
import { mix, radii, sizes, space, themedStyles, useElevation, useScheme } from '@/ui/theme/theme'
import { toggleProps } from '@/ui/toggleProps'

interface SegmentsProps<Value extends string> {
  options: readonly { value: Value; label: string }[]
  value: Value
  onChange: (value: Value) => void
  /** Longer words get more room. Default: all are as wide. */
  fitToLabels?: boolean
  /** They turn the pages of what lies below. */
  tabs?: boolean
  /** Without a vibration. */
  silent?: boolean
}

export function Segments<Value extends string>({
  options,
  value,
  onChange,
  fitToLabels = false,
  tabs = false,
  silent = false,
}: SegmentsProps<Value>) {
  const styles = useStyles()
  const scheme = useScheme()
  const { composer: raised } = useElevation()
  return (
    <View style={styles.segments} {...(tabs && { role: 'tablist' })}>
      {options.map(option => {
        const isSelected = option.value === value
        return (
          <Pressable
            key={option.value}
            {...(tabs
              ? { role: 'tab', 'aria-selected': isSelected }
              : { role: 'button', ...toggleProps(isSelected) })}
            onPress={() => {
              if (!silent) haptics.selection()
              onChange(option.value)
            }}
            style={({ pressed }) => [
              styles.segment,
              fitToLabels ? styles.byWords : styles.equal,
              isSelected && [styles[scheme], raised],
              pressed && PRESSED_STYLE,
            ]}
          >
            <AppText
              variant={isSelected ? 'uiMedium' : 'ui'}
              tone={isSelected ? 'ink' : 'inkSecondary'}
              style={{ textAlign: 'center' }}
            >
              {option.label}
            </AppText>
          </Pressable>
        )
      })}
    </View>
  )
}

const useStyles = themedStyles(colors => ({
  segments: {
    flexDirection: 'row',
    // Large words on a narrow phone take another line.
    flexWrap: 'wrap',
    padding: space.xs,
    borderRadius: radii.cardGroup,
    backgroundColor: colors.fillSecondary,
  },
  segment: {
    minHeight: sizes.touch - 2 * space.xs,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radii.card,
  },
  equal: { flex: 1 },
  // Not `flex`: beside that phones ignore how wide the words are.
  byWords: { flexGrow: 1, flexShrink: 1, paddingHorizontal: space.lg },
  light: { backgroundColor: colors.panel },
  // In the dark a panel is no brighter than the trough: the chosen one would look sunk.
  dark: { backgroundColor: mix(colors.panel, colors.ink, 0.14) },
}))
