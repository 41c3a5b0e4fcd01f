/*
 * Checks which values the remote control commands hand over for a call, and when screen control
 * counts as ready. Each command runs against a fake call that keeps its parameters, which are then
 * compared with the expected payload.
 */
import { expect, test } from 'vitest'
import type { RunCommand } from '../methods/command'
import { isComputerControlReady } from '../methods/remoteControlShapes'
import * as commands from './remoteControlCommands'

/**
 * Ignores the method's name and answers with an empty object. The payload stays undefined if the
 * command makes no call.
 */
const capturePayload = async (send: (rpcCall: RunCommand) => unknown) => {
  let payload: unknown
  await send((async (_name: string, params: object) => {
    payload = params
    return {}
  }) as RunCommand)
  return payload
}

// The rows cover limits and unusable numbers. Coordinates are rounded and kept within 0 to 32767,
// with NaN as 0, while a scroll keeps its fraction. An empty button, a click count of 0 and a
// duration of NaN are left out.
test.each<[what: string, send: (rpcCall: RunCommand) => unknown, payload: object]>([
  [
    'a click beyond the screen',
    call => commands.sendComputerClick(call, 40_000, -3, '', 0),
    { x: 32_767, y: 0 },
  ],
  [
    'a click between pixels',
    call => commands.sendComputerClick(call, 10.5, Number.NaN, 'left', 2),
    { x: 11, y: 0, button: 'left', clickCount: 2 },
  ],
  [
    'a very long scroll',
    call => commands.sendComputerScroll(call, 1, 1, 12.5, -9000),
    { x: 1, y: 1, deltaX: 12.5, deltaY: -4096 },
  ],
  [
    'a very long drag',
    call => commands.sendComputerDrag(call, { x: 1, y: 1 }, { x: 2, y: 2 }, 45_000),
    { from: { x: 1, y: 1 }, to: { x: 2, y: 2 }, durationMs: 30_000 },
  ],
  [
    'a drag without a duration',
    call => commands.sendComputerDrag(call, { x: 1, y: 1 }, { x: 2, y: 2 }, Number.NaN),
    { from: { x: 1, y: 1 }, to: { x: 2, y: 2 } },
  ],
  ['a key without modifiers', call => commands.sendComputerKey(call, 'tab', []), { key: 'tab' }],
  [
    'a screenshot of the complete screen',
    call => commands.captureComputerScreen(call, { windowId: '' }),
    { includeScreenshot: true },
  ],
  [
    'a range of the history',
    call => commands.getComputerHistory(call, { limit: 10.9, sinceMs: -4 }),
    { limit: 10, sinceMs: 0 },
  ],
])('sends valid values for %s', async (_, send, payload) => {
  // `toEqual` treats a property that is undefined like a missing one, so either form passes for
  // omitted values.
  expect(await capturePayload(send)).toEqual(payload)
})

test('screen control is ready only if the screen can be captured', () => {
  // Each later case changes one part of this object, so a failure points to one condition. Input
  // is false here, which shows that readiness doesn't depend on it.
  const ready = {
    availability: { kind: 'available' },
    health: { status: 'ready', captureAvailable: true },
    capabilities: { input: false },
  }
  expect(isComputerControlReady(ready)).toBe(true)
  expect(isComputerControlReady({ ...ready, availability: { kind: 'permission-required' } })).toBe(false)
  expect(
    isComputerControlReady({ ...ready, health: { status: 'unavailable', captureAvailable: true } }),
  ).toBe(false)
  expect(isComputerControlReady({ ...ready, health: { status: 'ready', captureAvailable: false } })).toBe(
    false,
  )
  expect(isComputerControlReady(null)).toBe(false)
})
