// Makes browsers create the CSS rules of a style when it is used for the first time, not when its module is loaded.
// Most styles aren't needed for the first frame.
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
