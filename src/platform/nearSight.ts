// Tells when something that is drawn comes near the part of the app that is on the display.
import type { ComponentRef } from 'react'
import { Dimensions, type View } from 'react-native'

export type DrawnPlace = ComponentRef<typeof View>

/** Phones tell nobody what they show: as long as something waits, its place is looked up this often. */
const LOOK_MS = 250

const waiting = new Map<DrawnPlace, () => void>()
let looks = false

/** Calls once, at once for what is on the display already. */
export function whenNearSight(place: DrawnPlace, tell: () => void): () => void {
  if (isNear(place)) {
    tell()
    return () => {}
  }
  waiting.set(place, tell)
  lookSoon()
  return () => void waiting.delete(place)
}

function lookSoon(): void {
  if (!looks && waiting.size > 0) setTimeout(look, LOOK_MS)
  looks = waiting.size > 0
}

function look(): void {
  looks = false
  for (const [place, tell] of [...waiting]) {
    if (!isNear(place)) continue
    waiting.delete(place)
    tell()
  }
  lookSoon()
}

/** Within one screen to any side. What isn't laid out has no size, and seems to stand in the corner. */
function isNear(place: DrawnPlace): boolean {
  const { top, bottom, left, right } = place.getBoundingClientRect()
  const { height, width } = Dimensions.get('window')
  if (!top && !bottom && !left && !right) return false
  return bottom >= -height && top <= 2 * height && right >= -width && left <= 2 * width
}
