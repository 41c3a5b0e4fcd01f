// Tells when something that is drawn comes near the part of the app that is on the display.
import type { ComponentRef } from 'react'
import { Dimensions, type View } from 'react-native'

export type ObservedView = ComponentRef<typeof View>

/** Phones tell nobody what they show: as long as something waits, its place is looked up this often. */
const CHECK_INTERVAL_MS = 250

const waiting = new Map<ObservedView, () => void>()
let isCheckScheduled = false

/** Calls once, at once for what is on the display already. */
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
  for (const [place, tell] of [...waiting]) {
    if (!isNearViewport(place)) continue
    waiting.delete(place)
    tell()
  }
  scheduleCheck()
}

/** Within one screen to any side. What isn't laid out has no size, and seems to stand in the corner. */
function isNearViewport(view: ObservedView): boolean {
  const { top, bottom, left, right } = view.getBoundingClientRect()
  const { height, width } = Dimensions.get('window')
  if (!top && !bottom && !left && !right) return false
  return bottom >= -height && top <= 2 * height && right >= -width && left <= 2 * width
}
