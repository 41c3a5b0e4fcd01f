// Measures how smoothly a chat opens, and writes one line about it. Test builds only.
import { canWatchFrames, type FrameWatch, lateFrames, watchFrames } from './frameWatch'
import { monotonicNow as now, testBuild } from './testBuild'

/**
 * `builds` holds unrounded milliseconds for the statistics in `finish`, while `marks`, `renders`
 * and `work` hold text that is ready for the log line.
 */
interface Probe {
  id: string
  cached: boolean
  frames: FrameWatch
  marks: string[]
  builds: number[]
  renders: string[]
  work: string[]
}

const SAME_START_MS = 120
const LENGTH_MS = 4000
const MOST_WORK = 28

let running: Probe | null = null

export function primeOpenProbe(): void {
  testBuild.prime()
}

export function startOpenProbe(id: string, cached = false): void {
  if (!canWatchFrames()) return
  testBuild.whenOn(() => {
    if (running?.id === id && now() - running.frames.start < SAME_START_MS) return
    // Logs a probe that is still running before its place is taken. Without one, this does
    // nothing.
    finish()
    // Both callbacks come from animation frames, so `running` is already set below when
    // `first-raf` is marked. After 4000 ms the watch itself calls `finish`.
    const frames = watchFrames(LENGTH_MS, finish, () => markOpen('first-raf'))
    running = { id, cached, frames, marks: [], builds: [], renders: [], work: [] }
  })
}

export function setOpenProbeCached(id: string, cached: boolean): void {
  if (running?.id === id) running.cached = cached
}

export function markOpen(label: string): void {
  if (running) running.marks.push(`${label}@${Math.round(now() - running.frames.start)}`)
}

export function timeBuild<T>(build: () => T): T {
  const start = openProbeNow()
  const result = build()
  // `start` is 0 if no probe was running before the build. The difference would then be the whole
  // reading of the clock.
  if (start) running?.builds.push(now() - start)
  return result
}

/** The present time while a probe runs, else 0: measure only when it is not 0. */
export function openProbeNow(): number {
  return running ? now() : 0
}

export const renderStart = openProbeNow

export function noteOpenWork(label: string, ms: number): void {
  // Bounds the length of the log line: after 28 entries, further work goes unrecorded.
  if (!running || running.work.length >= MOST_WORK) return
  running.work.push(`${label}:${ms.toFixed(1)}@${Math.round(now() - running.frames.start)}`)
}

export function renderDone(start: number, label?: string): void {
  // Skips renders that began before the probe, whose start is 0.
  if (!running || !start) return
  const spent = Math.round(now() - start)
  // Gives `Name:12` with a label, or just `12` without one.
  running.renders.push(label ? `${label}:${spent}` : String(spent))
}

function finish(): void {
  const probe = running
  if (!probe) return
  running = null
  // Needed when a new start ends this probe early, as its watch would otherwise go on and later
  // call `finish` on the new probe.
  probe.frames.stop()
  // Sorts a copy in ascending order, so that percentile and maximum can be read by index. With 50
  // frames, `p90` reads index 45 and `max` index 49.
  const frames = probe.frames.lengths.toSorted((a, b) => a - b)
  const builds = probe.builds.toSorted((a, b) => a - b)
  const at = (list: number[], index: number) => (list[index] ?? 0).toFixed(1)
  const parts = [
    `[tarn-perf] open ${probe.id}`,
    `cached=${probe.cached ? 1 : 0}`,
    `js-frames=${frames.length}`,
    `late>12ms=${lateFrames(frames)}`,
    `p90=${at(frames, Math.min(frames.length - 1, Math.floor(frames.length * 0.9)))}`,
    `max=${at(frames, frames.length - 1)}`,
    `builds=${builds.length}`,
    `build-max=${at(builds, builds.length - 1)}`,
    `build-sum=${builds.reduce((sum, ms) => sum + ms, 0).toFixed(1)}`,
    `renders=${probe.renders.join('/')}`,
  ]
  if (probe.work.length) parts.push(`work=${probe.work.join(',')}`)
  parts.push(`marks=${probe.marks.join(',')}`)
  // biome-ignore lint/suspicious/noConsole: the probe's line is what a test build is for
  console.log(parts.join(' '))
}
