// Reports when a view comes close to the visible part of the app.
import type { ComponentRef } from 'react'
import { Dimensions, type View } from 'react-native'

export type ObservedView = ComponentRef<typeof View>

/** Phones have no event for this, so the views are measured at this interval. */
const CHECK_INTERVAL_MS = 250

const waiting = new Map<ObservedView, () => void>()
let isCheckScheduled = false

/** Calls `onNear` once, as soon as the view is close. Returns a function that cancels this. */
export function whenNearViewport(view: ObservedView, onNear: () => void): () => void {
  if (isNearViewport(view)) {
    onNear()
    return () => {}
  }
  waiting.set(view, onNear)
  scheduleCheck()
  return () => void waiting.delete(view)
}

function scheduleCheck(): void {
  if (!isCheckScheduled && waiting.size > 0) setTimeout(checkWaitingViews, CHECK_INTERVAL_MS)
  isCheckScheduled = waiting.size > 0
}

function checkWaitingViews(): void {
  isCheckScheduled = false
  for (const [view, onNear] of [...waiting]) {
    if (!isNearViewport(view)) continue
    waiting.delete(view)
    onNear()
  }
  scheduleCheck()
}

/**
 * Whether the view is at most one screen away in any direction. A view whose coordinates are all 0 hasn't been laid out
 * yet.
 */
function isNearViewport(view: ObservedView): boolean {
  const { top, bottom, left, right } = view.getBoundingClientRect()
  const { height, width } = Dimensions.get('window')
  if (!top && !bottom && !left && !right) return false
  return bottom >= -height && top <= 2 * height && right >= -width && left <= 2 * width
}
