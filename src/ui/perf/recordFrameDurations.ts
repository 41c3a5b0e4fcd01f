// Records how long each frame of the display takes, until the given time has passed.
import { monotonicNow as now } from './testBuild'

export const canRecordFrameDurations = (): boolean => typeof requestAnimationFrame === 'function'

export interface FrameDurationRecorder {
  readonly start: number
  readonly durations: readonly number[]
  stop(): void
}

/**
 * Each frame requests the next one until more than `totalMs` has passed. With 600 ms and frames of
 * 20 ms, the frame at 600 still continues and the one at 620 calls `onEnd`.
 */
export function recordFrameDurations(
  totalMs: number,
  onEnd: () => void,
  onFirstFrame = () => {},
): FrameDurationRecorder {
  const start = now()
  const durations: number[] = []
  let last = start
  let stopped = false
  const next = () =>
    requestAnimationFrame(() => {
      // `stop` doesn't cancel the requested frame, so this check keeps it from adding a duration
      // or calling `onEnd` afterwards.
      if (stopped) return
      const time = now()
      if (durations.length === 0) onFirstFrame()
      durations.push(time - last)
      last = time
      if (time - start > totalMs) onEnd()
      else next()
    })
  next()
  return {
    start,
    durations,
    stop() {
      stopped = true
    },
  }
}

const LATE_FRAME_MS = 12

export function countLateFrames(frameDurations: readonly number[]): number {
  return frameDurations.filter(ms => ms > LATE_FRAME_MS).length
}
