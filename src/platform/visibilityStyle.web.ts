// Uses `visibility`, because browsers keep painting an element that is only transparent.
import type { visibilityStyle as phone } from './visibilityStyle'

export const visibilityStyle = ((isVisible: boolean) => ({
  visibility: isVisible ? 'visible' : 'hidden',
})) as unknown as typeof phone
