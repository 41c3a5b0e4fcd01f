// Measures the position and size of a view in the window.
import type { RefObject } from 'react'
import { measureInWindow, type ViewHandle } from '@/platform/measureInWindow'
import type { AnchorRect } from './popoverPosition'

export type { ViewHandle }

/** Returns null if the view is unmounted, hasn't been laid out yet, or can't be measured. */
export async function measureAnchor(ref: RefObject<ViewHandle | null>): Promise<AnchorRect | null> {
  const view = ref.current
  return typeof view?.measureInWindow === 'function' ? measureInWindow(view) : null
}
