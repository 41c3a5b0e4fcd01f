// Browsers have no switch of their own: this one has the size and the feel of a phone's.
import { createElement } from 'react'
import { View, type ViewStyle } from 'react-native'
import { useReduceMotion } from '@/ui/theme/animationTimings'
import { motion, radii, themedStyles, useColors, useScheme } from '@/ui/theme/theme'
import type { TarnSwitchProps } from './TarnSwitch'

export type { TarnSwitchProps }

export function TarnSwitch({
  value = false,
  onValueChange,
  disabled = false,
  accessibilityLabel,
  accessibilityHint,
  style,
  testID,
}: TarnSwitchProps) {
  const colors = useColors()
  const styles = useStyles()
  const activeColor = useScheme() === 'dark' ? colors.accent : colors.ink
  const transition = !useReduceMotion() && TRANSITION
  return (
    <View
      testID={testID}
      style={[
        styles.track,
        transition,
        { backgroundColor: value ? activeColor : colors.fillActive },
        disabled && styles.disabled,
        style,
      ]}
    >
      <View style={[styles.thumb, transition, value && styles.thumbOn]} />
      {createElement('input', {
        type: 'checkbox',
        role: 'switch',
        'aria-label': accessibilityLabel,
        'aria-description': accessibilityHint,
        checked: value,
        disabled,
        onChange: () => onValueChange?.(!value),
        // A row that is pressed as a whole would switch a second time.
        onClick: (event: MouseEvent) => event.stopPropagation(),
        style: INPUT_STYLE,
      })}
    </View>
  )
}

const WIDTH = 48
const HEIGHT = 28
const GAP = 2
const THUMB = HEIGHT - 2 * GAP

const TRANSITION = {
  transitionProperty: 'background-color, transform',
  transitionDuration: `${motion.tabSwitch}ms`,
  transitionTimingFunction: 'ease-out',
} as unknown as ViewStyle

/** Takes the presses, the keys and the focus; what is seen lies beneath it. */
const INPUT_STYLE = {
  position: 'absolute',
  inset: 0,
  width: '100%',
  height: '100%',
  margin: 0,
  appearance: 'none',
  borderRadius: HEIGHT / 2,
  cursor: 'inherit',
}

const useStyles = themedStyles(colors => ({
  track: {
    width: WIDTH,
    height: HEIGHT,
    borderRadius: radii.pill,
    cursor: 'pointer',
  },
  disabled: { opacity: 0.5, cursor: 'auto' },
  thumb: {
    position: 'absolute',
    top: GAP,
    left: GAP,
    width: THUMB,
    height: THUMB,
    borderRadius: radii.pill,
    backgroundColor: colors.onColor,
    boxShadow: '0 1px 3px rgba(0, 0, 0, 0.2)',
  },
  thumbOn: { transform: [{ translateX: WIDTH - HEIGHT }] },
}))
