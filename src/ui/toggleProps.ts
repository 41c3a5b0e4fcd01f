// Accessibility props for the state of a toggle button. Browsers and phones use different props.
import { Platform } from 'react-native'

export function toggleProps(isPressed: boolean | undefined): { 'aria-selected'?: boolean } {
  if (isPressed === undefined) return {}
  const pressed: object = { 'aria-pressed': isPressed }
  return Platform.OS === 'web' ? pressed : { 'aria-selected': isPressed }
}
