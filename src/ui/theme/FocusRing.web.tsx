// The ring around what has the focus takes the theme's accent. A control that shows its focus itself sets its
// outline's width to 0.
import { createElement } from 'react'
import { useColors } from './theme'

export function FocusRing() {
  const { accent } = useColors()
  return createElement(
    'style',
    null,
    `:where(:focus-visible) { outline: 2px solid ${accent}; outline-offset: 2px }
    :where(input, textarea):where(:focus-visible) { outline-offset: -1px }`,
  )
}
