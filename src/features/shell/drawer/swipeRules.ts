// When a sideways drag opens or closes the drawer. Runs on the display's frame clock.
export const SWIPE_MIN_OFFSET = 5
const SWIPE_MIN_DISTANCE = 60
const SWIPE_MIN_VELOCITY = 500

/** Whether the drawer is open after a release; a hesitant drag leaves it as it was. */
export function opensAfterRelease(wasOpen: boolean, travel: number, velocity: number): boolean {
  'worklet'
  const flung = Math.abs(travel) > SWIPE_MIN_OFFSET && Math.abs(velocity) > SWIPE_MIN_VELOCITY
  if (!flung && Math.abs(travel) <= SWIPE_MIN_DISTANCE) return wasOpen
  return velocity === 0 ? travel > 0 : velocity > 0
}
