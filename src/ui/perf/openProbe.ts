// Measures how smoothly a chat opens, and writes one line about it. Test builds only.
import { monotonicNow as now, testBuild } from './testBuild'

interface Probe {
  id: string
  cached: boolean
  start: number
  lastFrame: number
  frames: number[]
  marks: string[]
  builds: number[]
  renders: string[]
  work: string[]
}

const SAME_START_MS = 120
const LENGTH_MS = 4000
const LATE_FRAME_MS = 12
const MOST_WORK = 28

let running: Probe | null = null

export function primeOpenProbe(): void {
  testBuild.prime()
}

export function startOpenProbe(id: string, cached = false): void {
  if (typeof requestAnimationFrame !== 'function') return
  testBuild.whenOn(() => {
    const start = now()
    if (running?.id === id && start - running.start < SAME_START_MS) return
    if (running) finish(running)
    running = {
      id,
      cached,
      start,
      lastFrame: start,
      frames: [],
      marks: [],
      builds: [],
      renders: [],
      work: [],
    }
    watchFrames(running)
  })
}

function watchFrames(probe: Probe): void {
  requestAnimationFrame(() => {
    if (running !== probe) return
    const time = now()
    if (probe.frames.length === 0) mark(probe, 'first-raf')
    probe.frames.push(time - probe.lastFrame)
    probe.lastFrame = time
    if (time - probe.start > LENGTH_MS) finish(probe)
    else watchFrames(probe)
  })
}

export function setOpenProbeCached(id: string, cached: boolean): void {
  if (running?.id === id) running.cached = cached
}

const mark = (probe: Probe, label: string) => probe.marks.push(`${label}@${Math.round(now() - probe.start)}`)

export function markOpen(label: string): void {
  if (running) mark(running, label)
}

export function timeBuild<T>(build: () => T): T {
  const start = openProbeNow()
  const result = build()
  if (start) running?.builds.push(now() - start)
  return result
}

/** The present time while a probe runs, else 0: measure only when it is not 0. */
export function openProbeNow(): number {
  return running ? now() : 0
}

export const renderStart = openProbeNow

export function noteOpenWork(label: string, ms: number): void {
  if (!running || running.work.length >= MOST_WORK) return
  running.work.push(`${label}:${ms.toFixed(1)}@${Math.round(now() - running.start)}`)
}

export function renderDone(start: number, label?: string): void {
  if (!running || !start) return
  const spent = Math.round(now() - start)
  running.renders.push(label ? `${label}:${spent}` : String(spent))
}

function finish(probe: Probe): void {
  if (running === probe) running = null
  const frames = probe.frames.toSorted((a, b) => a - b)
  const builds = probe.builds.toSorted((a, b) => a - b)
  const at = (list: number[], index: number) => (list[index] ?? 0).toFixed(1)
  const parts = [
    `[tarn-perf] open ${probe.id}`,
    `cached=${probe.cached ? 1 : 0}`,
    `js-frames=${frames.length}`,
    `late>12ms=${frames.filter(ms => ms > LATE_FRAME_MS).length}`,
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
