// Buttons, switches and input fields in a visual. They only show a state and can't be used.
import { View } from 'react-native'
import { RADIUS_CURVE, radii, themedStyles, withAlpha } from '@/ui/theme/theme'
import { ChartText } from '../charts/ChartText'
import type { VisualNode } from './inlineVisualNode'

/**
 * `VisualTree` passes on whatever its own cases leave over, so a new kind of node needs either a
 * case there or an entry here for the types to match. The switch below has no default, so an entry
 * without a case would render nothing.
 */
type ControlNode = Extract<VisualNode, { kind: 'button' | 'toggle' | 'input' | 'select' | 'slider' | 'tabs' }>

export function ReadOnlyControl({ node }: { node: ControlNode }) {
  const styles = useStyles()
  switch (node.kind) {
    case 'button':
      // The opacity applies to the whole button, so the label fades together with the background.
      return (
        <View style={[styles.button, node.disabled && { opacity: 0.4 }]}>
          <ChartText size={13}>{node.label}</ChartText>
        </View>
      )
    case 'toggle':
      // The knob moves by 14 because that is the free space in the track: 34 wide, less 2 of
      // padding on both sides and 16 for the knob.
      return (
        <View style={styles.line}>
          <ChartText size={13} style={styles.wide}>
            {node.label}
          </ChartText>
          <View style={[styles.track, node.value && styles.trackOn]}>
            <View style={[styles.knob, node.value && { transform: [{ translateX: 14 }] }]} />
          </View>
        </View>
      )
    case 'input':
      // Only an empty string brings up the placeholder. A value of spaces is shown as a value.
      return (
        <View style={{ gap: 6 }}>
          <SmallText>{node.label}</SmallText>
          <View style={styles.field}>
            {node.value === '' ? (
              <SmallText>{node.placeholder}</SmallText>
            ) : (
              <ChartText size={13}>{node.value}</ChartText>
            )}
          </View>
        </View>
      )
    case 'select':
      // `selected` is an index into the options. If it points to none, as -1 does, the empty
      // string stands in, because `SmallText` takes nothing but a string.
      return (
        <View style={styles.line}>
          <ChartText size={13} style={styles.wide}>
            {node.label}
          </ChartText>
          <SmallText>{node.options[node.selected] ?? ''}</SmallText>
        </View>
      )
    case 'slider': {
      // Share of the groove to fill: a value of 30 between 20 and 60 gives 10 / 40 = 0.25, hence
      // 25%. If `min` equals `max`, the divisor becomes 1, which avoids dividing by zero. The
      // share is limited to 0 to 1 only where the width is set, so a value out of range fills the
      // groove not at all or fully, while its number is displayed unchanged.
      const filled = (node.value - node.min) / (node.max - node.min || 1)
      return (
        <View style={{ gap: 6 }}>
          <View style={styles.line}>
            <ChartText size={12} opacity={0.55} mono style={styles.wide}>
              {node.label}
            </ChartText>
            <ChartText size={12} opacity={0.55} mono>
              {node.value}
            </ChartText>
          </View>
          <View style={styles.groove}>
            <View style={[styles.filled, { width: `${Math.min(Math.max(filled, 0), 1) * 100}%` }]} />
          </View>
        </View>
      )
    }
    case 'tabs':
      // An index outside the labels highlights no tab, and all of them appear dimmed.
      return (
        <View style={styles.tabs}>
          {node.labels.map((label, i) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: two tabs may have the same label
            <View key={i} style={[styles.tab, i === node.selected && styles.selectedTab]}>
              <ChartText size={12} opacity={i === node.selected ? 1 : 0.55}>
                {label}
              </ChartText>
            </View>
          ))}
        </View>
      )
  }
}

/**
 * The faint style shared by captions, placeholders and the chosen option of a select.
 */
function SmallText({ children }: { children: string }) {
  return (
    <ChartText size={12} opacity={0.55}>
      {children}
    </ChartText>
  )
}

/**
 * Some sizes depend on each other. The knob's 16 plus twice the padding of 2 make the track's
 * height of 20. `filled` has no rounded corners of its own and relies on the groove to clip it.
 * The radius of a tab is 3 less than that of the bar, which matches the bar's padding, so the
 * curves run parallel.
 */
const useStyles = themedStyles(({ content, accent }) => ({
  line: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  wide: { flex: 1 },
  button: {
    alignSelf: 'flex-start',
    justifyContent: 'center',
    height: 30,
    paddingHorizontal: 12,
    borderRadius: 8,
    backgroundColor: withAlpha(content, 0.08),
  },
  track: {
    width: 34,
    height: 20,
    padding: 2,
    borderRadius: 10,
    backgroundColor: withAlpha(content, 0.15),
  },
  trackOn: { backgroundColor: accent },
  knob: { width: 16, height: 16, borderRadius: 8, backgroundColor: '#ffffff' },
  field: {
    paddingHorizontal: 10,
    paddingVertical: 8,
    borderRadius: 8,
    borderWidth: 1,
    borderColor: withAlpha(content, 0.15),
  },
  groove: { height: 4, borderRadius: 2, overflow: 'hidden', backgroundColor: withAlpha(content, 0.12) },
  filled: { height: 4, backgroundColor: accent },
  tabs: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignSelf: 'flex-start',
    gap: 4,
    padding: 3,
    borderRadius: radii.row,
    ...RADIUS_CURVE,
    backgroundColor: withAlpha(content, 0.06),
  },
  tab: { paddingHorizontal: 10, paddingVertical: 5, borderRadius: radii.row - 3 },
  selectedTab: { backgroundColor: withAlpha(content, 0.1) },
}))
