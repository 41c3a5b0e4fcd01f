// Measures how smoothly a tab opens, and writes one line about it. Test builds only.
import { canWatchFrames, type FrameWatch, lateFrames, watchFrames } from './frameWatch'
import { monotonicNow as now, testBuild } from './testBuild'

interface Probe {
  kind: string
  frames: FrameWatch
  work: string[]
}

const LENGTH_MS = 600
const MOST_WORK = 16

let running: Probe | null = null

export function primeTabProbe(): void {
  testBuild.prime()
}

/** Two quick switches give two lines: the second ends the first. */
export function startTabProbe(kind: string): void {
  if (!canWatchFrames()) return
  testBuild.whenOn(() => {
    finish()
    running = { kind, frames: watchFrames(LENGTH_MS, finish), work: [] }
  })
}

/** The present time while a probe runs, else 0: measure only when it is not 0. */
export function tabProbeNow(): number {
  return running ? now() : 0
}

export function noteTabWork(label: string, ms: number): void {
  if (!running || running.work.length >= MOST_WORK) return
  running.work.push(`${label}:${ms.toFixed(1)}@${Math.round(now() - running.frames.start)}`)
}

function finish(): void {
  if (!running) return
  const { kind, frames, work } = running
  running = null
  frames.stop()
  const parts = [
    `[tarn-perf] tab ${kind}`,
    `js-frames=${frames.lengths.length}`,
    `late>12ms=${lateFrames(frames.lengths)}`,
    `max=${Math.max(0, ...frames.lengths).toFixed(1)}`,
  ]
  if (work.length) parts.push(`work=${work.join(',')}`)
  // biome-ignore lint/suspicious/noConsole: the probe's line is what a test build is for
  console.log(parts.join(' '))
}
