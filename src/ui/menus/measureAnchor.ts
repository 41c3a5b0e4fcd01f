// Asks a view where it stands in the window.
import type { ComponentRef, RefObject } from 'react'
import type { View } from 'react-native'
import type { AnchorRect } from './popoverPosition'

export type ViewHandle = ComponentRef<typeof View>

/** Null for a view that is gone, not laid out yet, or can't be measured. */
export function measureAnchor(ref: RefObject<ViewHandle | null>): Promise<AnchorRect | null> {
  const view = ref.current
  if (typeof view?.measureInWindow !== 'function') return Promise.resolve(null)
  return new Promise(resolve => {
    view.measureInWindow((x, y, width, height) => {
      resolve(x || y || width || height ? { x, y, width, height } : null)
    })
  })
}
