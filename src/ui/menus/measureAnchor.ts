// Asks a view where it stands in the window.
import type { RefObject } from 'react'
import { measureInWindow, type ViewHandle } from '@/platform/measureInWindow'
import type { AnchorRect } from './popoverPosition'

export type { ViewHandle }

/** Null for a view that is gone, not laid out yet, or can't be measured. */
export async function measureAnchor(ref: RefObject<ViewHandle | null>): Promise<AnchorRect | null> {
  const view = ref.current
  return typeof view?.measureInWindow === 'function' ? measureInWindow(view) : null
}
