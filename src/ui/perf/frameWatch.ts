// Collects how long each of the display's frames took, until a length of time has passed.
import { monotonicNow as now } from './testBuild'

/**
 * Check this before `watchFrames`, which calls `requestAnimationFrame` without testing for it.
 */
export const canWatchFrames = (): boolean => typeof requestAnimationFrame === 'function'

export interface FrameWatch {
  readonly start: number
  readonly lengths: readonly number[]
  stop(): void
}

/**
 * The first length counts from the start, the others from the previous callback. The watch ends
 * with the first frame after `lengthMs`, so it can run slightly longer.
 */
export function watchFrames(lengthMs: number, onEnd: () => void, onFirst = () => {}): FrameWatch {
  const start = now()
  const lengths: number[] = []
  let last = start
  let stopped = false
  const next = () =>
    requestAnimationFrame(() => {
      // A frame that was already requested still arrives after `stop()`, and is dropped here.
      if (stopped) return
      const time = now()
      if (lengths.length === 0) onFirst()
      lengths.push(time - last)
      last = time
      if (time - start > lengthMs) onEnd()
      else next()
    })
  next()
  return {
    start,
    lengths,
    stop() {
      stopped = true
    },
  }
}

const LATE_FRAME_MS = 12

export function lateFrames(lengths: readonly number[]): number {
  return lengths.filter(ms => ms > LATE_FRAME_MS).length
}
