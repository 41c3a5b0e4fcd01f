// How a bottom sheet reacts to drags, flicks, scrolling and swipes. Distances are in points from the start of the
// gesture, positive downwards. Velocities are in points per second. Functions marked "worklet" run on the UI thread.
import { motion, SHEET_SPRING } from '@/ui/theme/animationTimings'

type DetentTransition = 'dismiss' | 'collapse' | 'stay' | 'expand'

/** How far a panel can be pulled up beyond its height. */
const MAX_UPWARD_PULL = 28
const UPWARD_PULL_FACTOR = 0.14
/** How far a finger has to move before a touch on the handle or the header becomes a drag. */
export const MIN_SHEET_DRAG_DISTANCE = 6

export function computeSheetDragOffset(fingerDistance: number): number {
  'worklet'
  return fingerDistance >= 0
    ? fingerDistance
    : Math.max(-MAX_UPWARD_PULL, fingerDistance * UPWARD_PULL_FACTOR)
}

/** Returns the height of a collapsed sheet while a finger pulls it up. */
export function computeDraggedSheetHeight(
  fingerDistance: number,
  collapsedHeight: number,
  expandedHeight: number,
): number {
  'worklet'
  return Math.min(expandedHeight + MAX_UPWARD_PULL, collapsedHeight + Math.abs(fingerDistance))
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

export function shouldExpandDetentOnScroll(scrollOffset: number, isSheetExpanded: boolean): boolean {
  return !isSheetExpanded && Number.isFinite(scrollOffset) && scrollOffset > 12
}

export function shouldExpandDetentOnTouchMove(
  touchMoveX: number,
  touchMoveY: number,
  isSheetExpanded: boolean,
): boolean {
  if (isSheetExpanded || !Number.isFinite(touchMoveX) || !Number.isFinite(touchMoveY)) return false
  return touchMoveY < -18 && -touchMoveY > Math.abs(touchMoveX)
}

export interface SheetMotionConfig {
  enterDuration: number
  exitDuration: number
  /** True if the panel slides in. With reduced motion, it fades in instead. */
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
