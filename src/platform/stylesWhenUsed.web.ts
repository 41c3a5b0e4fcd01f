// A browser makes rules of a style when something first has it, not when its module runs: most belong to what the
// first frame doesn't show.
import { StyleSheet } from 'react-native'

const { create } = StyleSheet

function createWhenUsed<Styles extends object>(styles: Styles): Styles {
  for (const [name, style] of Object.entries(styles)) {
    if (!style) continue
    const get = () => {
      Object.defineProperty(styles, name, { value: style })
      create({ [name]: style })
      return style
    }
    Object.defineProperty(styles, name, { get, enumerable: true, configurable: true })
  }
  return styles
}

Object.assign(StyleSheet, { create: createWhenUsed })
