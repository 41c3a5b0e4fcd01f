// Decides when a touch moves the drawer, and whether the drawer is open after the touch ends. Runs on the UI thread.
const SWIPE_MIN_OFFSET = 5
const SWIPE_MIN_DISTANCE = 60
const SWIPE_MIN_VELOCITY = 500

/** Directions in which the drawer can move from its current position. Both are possible while it is still moving. */
interface AllowedSwipes {
  canOpen: boolean
  canClose: boolean
}

/**
 * Whether a touch moves the drawer, or null until the touch has moved far enough to decide. Vertical movements belong
 * to the content.
 */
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

/**
 * Whether the drawer should be open after the finger was lifted. After a short, slow drag, the drawer returns to its
 * previous state.
 */
export function isDrawerOpenAfterSwipe(wasOpen: boolean, dx: number, dxPerSecond: number): boolean {
  'worklet'
  const isFling = Math.abs(dx) > SWIPE_MIN_OFFSET && Math.abs(dxPerSecond) > SWIPE_MIN_VELOCITY
  if (!isFling && Math.abs(dx) <= SWIPE_MIN_DISTANCE) return wasOpen
  return dxPerSecond === 0 ? dx > 0 : dxPerSecond > 0
}
