// Measures how smoothly a tab opens, and logs one line about it. Test builds only.
import {
  canRecordFrameDurations,
  countLateFrames,
  type FrameDurationRecorder,
  recordFrameDurations,
} from './recordFrameDurations'
import { monotonicNow as now, testBuild } from './testBuild'

interface Probe {
  kind: string
  frames: FrameDurationRecorder
  work: string[]
}

const DURATION_MS = 600
const MAX_WORK_ENTRIES = 16

let running: Probe | null = null

export function primeTabProbe(): void {
  testBuild.prime()
}

/** A second switch ends the measurement of the first, so that each gets its own log line. */
export function startTabProbe(tabSwitchName: string): void {
  if (!canRecordFrameDurations()) return
  testBuild.whenOn(() => {
    finish()
    running = { kind: tabSwitchName, frames: recordFrameDurations(DURATION_MS, finish), work: [] }
  })
}

/** Returns the current time while a probe is running, otherwise 0. Callers only measure if the result isn't 0. */
export function tabProbeNow(): number {
  return running ? now() : 0
}

export function noteTabWork(tabSwitchStep: string, durationMs: number): void {
  if (!running || running.work.length >= MAX_WORK_ENTRIES) return
  running.work.push(`${tabSwitchStep}:${durationMs.toFixed(1)}@${Math.round(now() - running.frames.start)}`)
}

function finish(): void {
  if (!running) return
  const { kind, frames, work } = running
  running = null
  frames.stop()
  const parts = [
    `[tarn-perf] tab ${kind}`,
    `js-frames=${frames.durations.length}`,
    `late>12ms=${countLateFrames(frames.durations)}`,
    `max=${Math.max(0, ...frames.durations).toFixed(1)}`,
  ]
  if (work.length) parts.push(`work=${work.join(',')}`)
  // biome-ignore lint/suspicious/noConsole: this log line is the purpose of the probe
  console.log(parts.join(' '))
}
