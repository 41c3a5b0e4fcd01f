// A browser makes rules of a style when something first has it, not when its module runs: most belong to what the
// first frame doesn't show.
import { StyleSheet } from 'react-native'
import { addScrollTouchAction } from './scrollTouchAction.web'

const { create } = StyleSheet

function createLazily<Styles extends object>(styles: Styles): Styles {
  for (const [name, original] of Object.entries(styles)) {
    if (!original) continue
    const get = () => {
      const style = addScrollTouchAction(original)
      Object.defineProperty(styles, name, { value: style })
      create({ [name]: style })
      return style
    }
    Object.defineProperty(styles, name, { get, enumerable: true, configurable: true })
  }
  return styles
}

Object.assign(StyleSheet, { create: createLazily })
