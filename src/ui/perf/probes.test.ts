/*
 * Checks the exact log lines of the keyboard, chat-open and tab-switch probes under a fake clock.
 * Each test imports its probe only after the module registry is reset, so state kept at module
 * level, such as a running probe, starts fresh. It then primes the probe and waits for pending
 * imports before the first start. Console output lands in `lines`, which the assertions read.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

vi.mock('@/platform/appBuildInfo', () => ({ appBuildInfo: { variant: 'test' } }))

const lines: string[] = []

beforeEach(() => {
  vi.resetModules()
  // Promises stay real, because the dynamic imports and the build flag depend on them.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance', 'requestAnimationFrame', 'Date'] })
  lines.length = 0
  vi.spyOn(console, 'log').mockImplementation(line => lines.push(line))
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test('starts of the same kind within 450 ms share one log line, and a different kind logs the current one at once', async () => {
  const { startKeyboardProbe, noteKbdEvent, primeKeyboardProbe, noteComposerRender, noteComposerRenderDone } =
    await import('./keyboardTimingProbe')
  primeKeyboardProbe()
  await vi.dynamicImportSettled()
  startKeyboardProbe('show', 'focus')
  vi.advanceTimersByTime(300)
  startKeyboardProbe('show', 'will-show-again')
  const start = noteComposerRender()
  vi.advanceTimersByTime(2)
  noteComposerRenderDone(start)
  // All 30 events are counted in `didShow`, but the list stops at 24: the two starts and 22 of
  // these.
  for (let i = 0; i < 30; i++) noteKbdEvent('did-show')
  startKeyboardProbe('hide', 'will-hide')
  expect(lines).toHaveLength(1)
  expect(lines[0]).toMatch(
    /^\[tarn-perf\] kbd show willShow=1 didShow=30 layouts=0 composer-renders=1\(2\.0ms\) frame-renders=0 events=focus@0,will-show-again@300,/,
  )
  expect(lines[0]?.split('events=')[1]?.split(',')).toHaveLength(24)
  vi.advanceTimersByTime(650)
  expect(lines[1]).toBe(
    '[tarn-perf] kbd hide willHide=1 didHide=0 layouts=0 composer-renders=0 frame-renders=0 events=will-hide@0',
  )
})

test('opening a chat is measured once, for four seconds', async () => {
  vi.stubGlobal('requestAnimationFrame', (run: () => void) => setTimeout(run, 10))
  const { startOpenProbe, primeOpenProbe, markOpen, timeBuild } = await import('./chatOpenTimingProbe')
  primeOpenProbe()
  await vi.dynamicImportSettled()
  startOpenProbe('chat-1', true)
  vi.advanceTimersByTime(100)
  startOpenProbe('chat-1')
  expect(timeBuild(() => 7)).toBe(7)
  markOpen('settled')
  vi.advanceTimersByTime(5000)
  // With frames of 10 ms, the 401st ends at 4010 ms, the first one past four seconds.
  expect(lines).toEqual([
    '[tarn-perf] open chat-1 cached=1 js-frames=401 late>12ms=0 p90=10.0 max=10.0 builds=1 build-max=0.0 build-sum=0.0 renders= marks=first-raf@10,settled@100',
  ])
  vi.unstubAllGlobals()
})

test('a second tab switch ends the measurement of the first, and only work done meanwhile is logged', async () => {
  vi.stubGlobal('requestAnimationFrame', (run: () => void) => setTimeout(run, 20))
  const { startTabProbe, primeTabProbe, noteTabWork, tabProbeNow } = await import('./tabSwitchTimingProbe')
  primeTabProbe()
  await vi.dynamicImportSettled()
  expect(tabProbeNow()).toBe(0)
  startTabProbe('tab->space')
  noteTabWork('tabbar', 3.21)
  vi.advanceTimersByTime(200)
  startTabProbe('more-open')
  // Ten frames of 20 ms fit into 200 ms, and each exceeds the 12 ms limit.
  expect(lines).toEqual(['[tarn-perf] tab tab->space js-frames=10 late>12ms=10 max=20.0 work=tabbar:3.2@0'])
  vi.advanceTimersByTime(700)
  // The probe ended at 620 ms, with its 31st frame, so this work is dropped.
  noteTabWork('space', 1)
  expect(lines[1]).toBe('[tarn-perf] tab more-open js-frames=31 late>12ms=31 max=20.0')
  vi.unstubAllGlobals()
})
