// In a browser a style costs time as soon as it is written down: its rules are made, and the page looks through them.
// Most of a screen's styles are for states that it isn't in, so each waits here until a view first wears it.
import { StyleSheet } from 'react-native'

const { create } = StyleSheet

type Styles = Parameters<typeof create>[0]

function whenWorn(styles: Styles): Styles {
  const sheet: Styles = {}
  for (const name of Object.keys(styles)) {
    const put = (how: PropertyDescriptor) =>
      Object.defineProperty(sheet, name, { ...how, enumerable: true, configurable: true })
    put({
      get() {
        const { [name]: style } = create({ [name]: styles[name] } as Styles)
        put({ value: style, writable: true })
        return style
      },
    })
  }
  return sheet
}

Object.assign(StyleSheet, { create: whenWorn })
