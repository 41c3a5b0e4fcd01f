// A browser makes rules of a style when something first has it, not when its module runs: most belong to what the
// first frame doesn't show.
import { StyleSheet } from 'react-native'
import { leavingSwipes } from './scrollers.web'

const { create } = StyleSheet

function createWhenUsed<Styles extends object>(styles: Styles): Styles {
  for (const [name, given] of Object.entries(styles)) {
    if (!given) continue
    const get = () => {
      const style = leavingSwipes(given)
      Object.defineProperty(styles, name, { value: style })
      create({ [name]: style })
      return style
    }
    Object.defineProperty(styles, name, { get, enumerable: true, configurable: true })
  }
  return styles
}

Object.assign(StyleSheet, { create: createWhenUsed })
