// The browser's twin. What is only transparent is painted all the same, with every frame of the page before it.
import type { visibilityStyle as phone } from './visibilityStyle'

export const visibilityStyle = ((isVisible: boolean) => ({
  visibility: isVisible ? 'visible' : 'hidden',
})) as unknown as typeof phone
