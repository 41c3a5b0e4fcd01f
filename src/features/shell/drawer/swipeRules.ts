// When a touch moves the drawer, and where the drawer goes when it is let go. Runs on the display's frame clock.
const SWIPE_MIN_OFFSET = 5
const SWIPE_MIN_DISTANCE = 60
const SWIPE_MIN_VELOCITY = 500

/** Which ways there are from where the drawer is: both while it still moves. */
interface AllowedSwipes {
  canOpen: boolean
  canClose: boolean
}

/** Null while the touch has not moved far enough to tell. A vertical one belongs to the content. */
export function shouldMoveDrawer(
  dx: number,
  dy: number,
  { canOpen, canClose }: AllowedSwipes,
): boolean | null {
  'worklet'
  if (Math.abs(dy) > SWIPE_MIN_OFFSET && Math.abs(dy) >= Math.abs(dx)) return false
  if (Math.abs(dx) <= SWIPE_MIN_OFFSET) return null
  return dx > 0 ? canOpen : canClose
}

/** Whether the drawer is open after a release; a hesitant drag leaves it as it was. */
export function isDrawerOpenAfterSwipe(wasOpen: boolean, distance: number, velocity: number): boolean {
  'worklet'
  const isFling = Math.abs(distance) > SWIPE_MIN_OFFSET && Math.abs(velocity) > SWIPE_MIN_VELOCITY
  if (!isFling && Math.abs(distance) <= SWIPE_MIN_DISTANCE) return wasOpen
  return velocity === 0 ? distance > 0 : velocity > 0
}
