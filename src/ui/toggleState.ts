// How a button says that it is switched on: browsers and phones have different words for it.
import { Platform } from 'react-native'

export function toggleState(on: boolean | undefined): { 'aria-selected'?: boolean } {
  if (on === undefined) return {}
  const pressed: object = { 'aria-pressed': on }
  return Platform.OS === 'web' ? pressed : { 'aria-selected': on }
}
