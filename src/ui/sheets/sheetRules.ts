// What a drag, a flick, a scroll or a swipe does with a bottom sheet. Distances are points from where the
// drag began, positive downward; velocities are points per second. The rules run on the display's frame clock.
import { motion, SHEET_SPRING } from '@/ui/theme/motion'

type DetentTransition = 'dismiss' | 'collapse' | 'stay' | 'expand'

/** How far a panel may follow a finger upward before it holds. */
const MOST_UPWARD_PULL = 28
const UPWARD_RESISTANCE = 0.14
/** How far a finger moves before a touch on the handle or the header is a drag. */
export const DRAG_CLAIM = 6

export function computeSheetDragOffset(distance: number): number {
  'worklet'
  return distance >= 0 ? distance : Math.max(-MOST_UPWARD_PULL, distance * UPWARD_RESISTANCE)
}

/** The height of a collapsed sheet while the finger pulls it up. */
export function growCollapsedSheet(distance: number, collapsed: number, expanded: number): number {
  'worklet'
  return Math.min(expanded + MOST_UPWARD_PULL, collapsed + Math.abs(distance))
}

export function shouldDismissSheet(distance: number, velocity: number, height: number): boolean {
  'worklet'
  return distance > Math.min(120, Math.max(48, height * 0.28)) || (distance > 16 && velocity > 800)
}

export function resolveDetentTransition(
  expanded: boolean,
  distance: number,
  velocity: number,
  height: number,
): DetentTransition {
  'worklet'
  if (expanded) {
    if (distance > 180 || velocity > 1000) return 'dismiss'
    return distance > 44 || velocity > 450 ? 'collapse' : 'stay'
  }
  if (distance < -44 || velocity < -500) return 'expand'
  return shouldDismissSheet(distance, velocity, height) ? 'dismiss' : 'stay'
}

export function shouldExpandDetentOnScroll(offset: number, expanded: boolean): boolean {
  return !expanded && Number.isFinite(offset) && offset > 12
}

export function shouldExpandDetentOnTouchMove(dx: number, dy: number, expanded: boolean): boolean {
  if (expanded || !Number.isFinite(dx) || !Number.isFinite(dy)) return false
  return dy < -18 && -dy > Math.abs(dx)
}

export interface SheetMotionConfig {
  enterDuration: number
  exitDuration: number
  /** The panel slides; with reduced motion it fades in place. */
  useSlide: boolean
  spring: typeof SHEET_SPRING
}

const SLIDING: SheetMotionConfig = {
  enterDuration: motion.sheet,
  exitDuration: 240,
  useSlide: true,
  spring: SHEET_SPRING,
}
const FADING: SheetMotionConfig = {
  enterDuration: motion.reduceMotionFade,
  exitDuration: motion.reduceMotionFade,
  useSlide: false,
  spring: SHEET_SPRING,
}

export function getSheetMotionConfig(reduceMotion: boolean): SheetMotionConfig {
  return reduceMotion ? FADING : SLIDING
}
