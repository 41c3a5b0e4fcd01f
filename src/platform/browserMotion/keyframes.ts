// Keyframe animations in styles. Converts them from the syntax for phones to the one that React Native for Web expects.
import { StyleSheet } from 'react-native'
import { type StyleProperties, toCssValue } from './animatedStyle'

const convertedStyles = new WeakMap<StyleProperties, StyleProperties>()

/** Returns the same object each time for the same style. */
export function toCssKeyframes(reactNativeStyle: StyleProperties): StyleProperties {
  const converted = convertedStyles.get(reactNativeStyle)
  if (converted) return converted
  const { animationName, animationDuration, ...rest } = reactNativeStyle
  const steps = Object.entries(Object(animationName)).map(([at, step]) => [at, toCssKeyframe(Object(step))])
  const cssStyle: StyleProperties = {
    ...rest,
    animationDuration: `${animationDuration}ms`,
    animationKeyframes: Object.fromEntries(steps),
  }
  // React Native for Web supports keyframes only in styles that were created with this function. Use the style that it
  // returns, because its CSS rules are created when `moving` is first read.
  const { moving } = StyleSheet.create({ moving: cssStyle })
  convertedStyles.set(reactNativeStyle, moving)
  return moving
}

function toCssKeyframe(step: StyleProperties): StyleProperties {
  return Object.fromEntries(Object.entries(step).map(([name, value]) => [name, toCssValue(name, value)]))
}
