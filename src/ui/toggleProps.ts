// How a button says that it is switched on: browsers and phones have different words for it.
import { Platform } from 'react-native'

export function toggleProps(isPressed: boolean | undefined): { 'aria-selected'?: boolean } {
  if (isPressed === undefined) return {}
  const pressed: object = { 'aria-pressed': isPressed }
  return Platform.OS === 'web' ? pressed : { 'aria-selected': isPressed }
}
