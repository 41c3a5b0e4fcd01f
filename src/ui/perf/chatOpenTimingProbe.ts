// Measures how smoothly a chat opens, and logs one line about it. Test builds only.
import {
  canRecordFrameDurations,
  countLateFrames,
  type FrameDurationRecorder,
  recordFrameDurations,
} from './recordFrameDurations'
import { monotonicNow as now, testBuild } from './testBuild'

interface Probe {
  id: string
  cached: boolean
  frames: FrameDurationRecorder
  marks: string[]
  builds: number[]
  renders: string[]
  work: string[]
}

/** A second start for the same chat within this time is ignored. */
const REPEATED_START_MS = 120
const DURATION_MS = 4000
const MAX_WORK_ENTRIES = 28

let running: Probe | null = null

export function primeOpenProbe(): void {
  testBuild.prime()
}

/**
 * Only one probe runs at a time, so a new start first ends and logs the previous one. A second
 * start for the same chat after 80 ms is ignored, but after 200 ms it begins a new probe. A
 * different chat begins one right away.
 */
export function startOpenProbe(chatId: string, areTurnsCached = false): void {
  if (!canRecordFrameDurations()) return
  testBuild.whenOn(() => {
    if (running?.id === chatId && now() - running.frames.start < REPEATED_START_MS) return
    finish()
    const frames = recordFrameDurations(DURATION_MS, finish, () => markOpen('first-raf'))
    running = { id: chatId, cached: areTurnsCached, frames, marks: [], builds: [], renders: [], work: [] }
  })
}

/**
 * The check of the ID keeps late news about one chat out of the probe of another.
 */
export function setOpenProbeCached(chatId: string, areTurnsCached: boolean): void {
  if (running?.id === chatId) running.cached = areTurnsCached
}

/**
 * Adds an entry such as `first-raf@16`, where 16 is the number of milliseconds since the recorder
 * started.
 */
export function markOpen(chatOpeningMilestone: string): void {
  if (running) running.marks.push(`${chatOpeningMilestone}@${Math.round(now() - running.frames.start)}`)
}

/**
 * Runs the build whether or not a probe is running, and passes on its result or its exception. A
 * build that throws is not recorded.
 */
export function timeBuild<T>(buildConversation: () => T): T {
  const start = openProbeNow()
  const result = buildConversation()
  if (start) running?.builds.push(now() - start)
  return result
}

/** Returns the current time while a probe is running, otherwise 0. Callers only measure if the result isn't 0. */
export function openProbeNow(): number {
  return running ? now() : 0
}

/** Pass the result to `renderDone`, which ignores 0. */
export const renderStart = openProbeNow

/**
 * Once the list is full, later steps are dropped and the earliest stay. The number after `@` is
 * the time of this call, not of the step's start.
 */
export function noteOpenWork(chatOpeningStep: string, durationMs: number): void {
  if (!running || running.work.length >= MAX_WORK_ENTRIES) return
  running.work.push(`${chatOpeningStep}:${durationMs.toFixed(1)}@${Math.round(now() - running.frames.start)}`)
}

export function renderDone(renderStartedAt: number, componentName?: string): void {
  if (!running || !renderStartedAt) return
  const spent = Math.round(now() - renderStartedAt)
  running.renders.push(componentName ? `${componentName}:${spent}` : String(spent))
}

function finish(): void {
  const probe = running
  if (!probe) return
  // Cleared first, so that another call to `finish` returns early and each probe is logged once.
  running = null
  probe.frames.stop()
  const frames = probe.frames.durations.toSorted((a, b) => a - b)
  const builds = probe.builds.toSorted((a, b) => a - b)
  // An empty list is asked for index -1, which gives 0.0 instead of failing.
  const at = (list: number[], index: number) => (list[index] ?? 0).toFixed(1)
  const parts = [
    `[tarn-perf] open ${probe.id}`,
    `cached=${probe.cached ? 1 : 0}`,
    `js-frames=${frames.length}`,
    `late>12ms=${countLateFrames(frames)}`,
    `p90=${at(frames, Math.min(frames.length - 1, Math.floor(frames.length * 0.9)))}`,
    `max=${at(frames, frames.length - 1)}`,
    `builds=${builds.length}`,
    `build-max=${at(builds, builds.length - 1)}`,
    `build-sum=${builds.reduce((sum, ms) => sum + ms, 0).toFixed(1)}`,
    `renders=${probe.renders.join('/')}`,
  ]
  // `work` is left out when empty, whereas `marks` is always printed.
  if (probe.work.length) parts.push(`work=${probe.work.join(',')}`)
  parts.push(`marks=${probe.marks.join(',')}`)
  // biome-ignore lint/suspicious/noConsole: this log line is the purpose of the probe
  console.log(parts.join(' '))
}
