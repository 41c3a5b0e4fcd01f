// When a touch moves the drawer, and where the drawer goes when it is let go. Runs on the display's frame clock.
const SWIPE_MIN_OFFSET = 5
const SWIPE_MIN_DISTANCE = 60
const SWIPE_MIN_VELOCITY = 500

/** Null while the touch has not moved far enough to tell. A vertical one belongs to the content. */
export function movesDrawer(dx: number, dy: number, opening: boolean): boolean | null {
  'worklet'
  if (Math.abs(dy) > SWIPE_MIN_OFFSET && Math.abs(dy) >= Math.abs(dx)) return false
  if (Math.abs(dx) <= SWIPE_MIN_OFFSET) return null
  return opening ? dx > 0 : dx < 0
}

/** Whether the drawer is open after a release; a hesitant drag leaves it as it was. */
export function opensAfterRelease(wasOpen: boolean, travel: number, velocity: number): boolean {
  'worklet'
  const flung = Math.abs(travel) > SWIPE_MIN_OFFSET && Math.abs(velocity) > SWIPE_MIN_VELOCITY
  if (!flung && Math.abs(travel) <= SWIPE_MIN_DISTANCE) return wasOpen
  return velocity === 0 ? travel > 0 : velocity > 0
}
