// The switch for browsers, which have no native one. It looks and behaves like the phone's.
import { createElement } from 'react'
import { View, type ViewStyle } from 'react-native'
import { useReduceMotion } from '@/ui/theme/animationTimings'
import { motion, radii, themedStyles, useColors, useScheme } from '@/ui/theme/theme'
import type { TarnSwitchProps } from './TarnSwitch'

export type { TarnSwitchProps }

/**
 * The parent owns the state: nothing here stores `value`, so the switch stays where it is until
 * the parent renders it with a new one.
 */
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
  // With reduced motion this is false, which style arrays skip, so the color and the thumb change
  // at once.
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
        // The new state comes from the prop, not from the event. If the parent keeps the old
        // `value`, React sets the controlled checkbox back to it.
        onChange: () => onValueChange?.(!value),
        // Don't pass on the click. A pressable row around the switch would toggle it a second time.
        onClick: (event: MouseEvent) => event.stopPropagation(),
        style: INPUT_STYLE,
      })}
    </View>
  )
}

const WIDTH = 48
const HEIGHT = 28
const GAP = 2
/**
 * 28 - 2 * 2 = 24, which leaves the same gap above and below the thumb.
 */
const THUMB = HEIGHT - 2 * GAP

/**
 * Track and thumb share this: the track animates its color, the thumb its transform. The cast is
 * needed because `ViewStyle` doesn't declare these CSS properties.
 */
const TRANSITION = {
  transitionProperty: 'background-color, transform',
  transitionDuration: `${motion.tabSwitch}ms`,
  transitionTimingFunction: 'ease-out',
} as unknown as ViewStyle

/** An invisible checkbox above the drawn switch receives the presses, keys and focus. */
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

/**
 * `thumbOn` moves the thumb by 48 - 28 = 20, from 2 to 22. Its right edge is then at 46, so the
 * gap of 2 is the same at both ends.
 */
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
