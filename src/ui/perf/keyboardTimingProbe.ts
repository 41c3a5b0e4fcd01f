// Measures the cost of showing or hiding the keyboard, and logs one line about it. Test builds only.
import { onKeyboardToggle } from '@/platform/keyboard'
import { monotonicNow as now, testBuild } from './testBuild'

type KeyboardTransition = 'show' | 'hide'

interface Probe {
  kind: KeyboardTransition
  start: number
  layouts: number
  composerRenders: number
  sessionFrameRenders: number
  willCount: number
  didCount: number
  composerRenderTimes: number[]
  sessionFrameRenderTimes: number[]
  events: string[]
  timer: ReturnType<typeof setTimeout>
}

/** Within this time, a second start of the same kind belongs to the same movement of the keyboard. */
const MERGE_WINDOW_MS = 450
const REPORT_AFTER_MS = 650
const MAX_EVENTS = 24

let running: Probe | null = null

/** Called once at the start. Checks whether this is a test build, and if so subscribes to keyboard events. */
export function primeKeyboardProbe(): void {
  testBuild.whenOn(() =>
    onKeyboardToggle(event => {
      if (event === 'will-hide') startKeyboardProbe('hide', event)
      else noteKbdEvent(event)
    }),
  )
}

export function startKeyboardProbe(transition: KeyboardTransition, firstEvent?: string): void {
  testBuild.whenOn(() => {
    if (running?.kind === transition && now() - running.start < MERGE_WINDOW_MS) {
      if (firstEvent) noteKbdEvent(firstEvent)
      return
    }
    report()
    running = {
      kind: transition,
      start: now(),
      layouts: 0,
      composerRenders: 0,
      sessionFrameRenders: 0,
      willCount: 0,
      didCount: 0,
      composerRenderTimes: [],
      sessionFrameRenderTimes: [],
      events: [],
      timer: setTimeout(report, REPORT_AFTER_MS),
    }
    if (firstEvent) addEvent(running, firstEvent, 0)
  })
}

export function noteKbdEvent(keyboardEventName: string): void {
  if (running) addEvent(running, keyboardEventName, Math.round(now() - running.start))
}

function addEvent(probe: Probe, text: string, offset: number): void {
  const isShowing = probe.kind === 'show'
  if (isShowing ? text.startsWith('will-show') : text === 'will-hide') probe.willCount++
  if (isShowing ? text.startsWith('did-show') : text === 'did-hide') probe.didCount++
  if (probe.events.length < MAX_EVENTS) probe.events.push(`${text}@${offset}`)
}

export function noteComposerLayout(layoutReason?: string): void {
  if (!running) return
  running.layouts++
  noteKbdEvent(layoutReason ? `lay:${layoutReason}` : 'lay')
}

/**
 * Returns the current time while a probe is running, otherwise 0. Pass the result to `noteComposerRenderDone`, which
 * ignores 0.
 */
export function noteComposerRender(): number {
  if (!running) return 0
  running.composerRenders++
  return now()
}

/**
 * Like `noteComposerRender`, for the `SessionFrame` around the composer. "Frame" doesn't mean a frame of the display.
 */
export function noteFrameRender(): number {
  if (!running) return 0
  running.sessionFrameRenders++
  return now()
}

export function noteComposerRenderDone(renderStartedAt: number): void {
  if (running && renderStartedAt) running.composerRenderTimes.push(now() - renderStartedAt)
}

export function noteFrameRenderDone(renderStartedAt: number): void {
  if (running && renderStartedAt) running.sessionFrameRenderTimes.push(now() - renderStartedAt)
}

const formatTimes = (all: number[]) => (all.length ? `(${all.map(ms => ms.toFixed(1)).join('/')}ms)` : '')

function report(): void {
  const probe = running
  if (!probe) return
  clearTimeout(probe.timer)
  running = null
  const word = probe.kind === 'show' ? 'Show' : 'Hide'
  const parts = [
    `[tarn-perf] kbd ${probe.kind}`,
    `will${word}=${probe.willCount} did${word}=${probe.didCount}`,
    `layouts=${probe.layouts}`,
    `composer-renders=${probe.composerRenders}${formatTimes(probe.composerRenderTimes)}`,
    `frame-renders=${probe.sessionFrameRenders}${formatTimes(probe.sessionFrameRenderTimes)}`,
  ]
  if (probe.events.length) parts.push(`events=${probe.events.join(',')}`)
  // biome-ignore lint/suspicious/noConsole: this log line is the purpose of the probe
  console.log(parts.join(' '))
}
