// A segmented control for a few short options.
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
  /** Gives segments with longer labels more width. Default: all have the same width. */
  fitToLabels?: boolean
  /** The segments switch between pages, so screen readers announce them as tabs. */
  tabs?: boolean
  /** Turns off haptic feedback. */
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
    // With large text on a narrow phone, segments wrap to a second line.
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
  // Don't use `flex` here, because phones would then ignore the width of the labels.
  byWords: { flexGrow: 1, flexShrink: 1, paddingHorizontal: space.lg },
  light: { backgroundColor: colors.panel },
  // In dark mode, the selected segment needs a brighter color than `panel`. Otherwise it would look pressed in.
  dark: { backgroundColor: mix(colors.panel, colors.ink, 0.14) },
}))
