// Styles that move by themselves: the browser's own animations, from the same words as on a phone.
import { StyleSheet } from 'react-native'
import { inCss, type Style } from './styles'

const known = new WeakMap<Style, Style>()

/** The style for a browser, and the same one each time. */
export function keyframesInCss(style: Style): Style {
  const before = known.get(style)
  if (before) return before
  const { animationName, animationDuration, ...rest } = style
  const steps = Object.entries(Object(animationName)).map(([at, step]) => [at, stepInCss(Object(step))])
  const moving: Style = {
    ...rest,
    animationDuration: `${animationDuration}ms`,
    animationKeyframes: Object.fromEntries(steps),
  }
  StyleSheet.create({ moving })
  known.set(style, moving)
  return moving
}

function stepInCss(step: Style): Style {
  return Object.fromEntries(Object.entries(step).map(([name, value]) => [name, inCss(name, value)]))
}
