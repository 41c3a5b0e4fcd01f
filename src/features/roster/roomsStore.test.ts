/*
 * Drives the rooms store with a manually advanced clock and scripted replies, so that requests can
 * be counted exactly. The first test holds replies back to check overlapping refreshes,
 * notifications and the stored copy. The second pushes chat updates to check which of them cause a
 * read in the background.
 */
import { expect, test } from 'vitest'
import type { RunCommand } from '@/tarn/methods/command'
import { readValue, type ShapeValidator } from '@/tarn/shapes/shapes'
import { ManualClock, settle } from '@/tarn/testing/manualClock'
import { sampleThread } from '@/tarn/testing/sampleThreads'
import { ScriptedComputer } from '@/tarn/testing/scriptedComputer'
import { ROOMS_POLL_MS, TarnbotRoomsStore } from './roomsStore'

test('sends one request at a time, repeats it after a change, and notifies only if the rooms have changed', async () => {
  const clock = new ManualClock()
  const waiting: ((rooms: object[]) => void)[] = []
  // Each request stays pending until the test calls its entry in waiting, so the length of waiting
  // is the number of requests sent.
  const command = (() =>
    new Promise(resolve => waiting.push(rooms => resolve({ rooms })))) as unknown as RunCommand
  const storedValues = new Map<string, unknown>()
  const memory = {
    read: <Value>(name: string, shape: ShapeValidator<Value>) =>
      readValue(shape, storedValues.get(name) ?? null, name),
    write: (name: string, value: unknown) => void storedValues.set(name, value),
  }
  const store = new TarnbotRoomsStore({ clock, command, isAppActive: () => true, computerStore: memory })
  let notifications = 0
  store.subscribe(() => notifications++)
  const stopPolling = store.startPolling()
  const refreshed = store.refresh()
  expect(waiting).toHaveLength(1)
  waiting[0]!([])
  // The repeated request starts a few microtasks after the first reply; without these turns,
  // waiting[1] might not exist yet.
  await Promise.resolve()
  await Promise.resolve()
  await Promise.resolve()
  waiting[1]!([{ id: 'new' }])
  await refreshed
  expect(store.snapshot()).toEqual({ rooms: [{ id: 'new' }], loaded: true })
  // The empty first reply notifies too, though the list was already empty, because loaded changes
  // to true.
  expect(notifications).toBe(2)

  await clock.advance(ROOMS_POLL_MS)
  expect(waiting).toHaveLength(3)
  waiting[2]!([{ id: 'new' }])
  await clock.advance(1)
  expect(notifications).toBe(2)
  stopPolling()
  await clock.advance(10 * ROOMS_POLL_MS)
  expect(waiting).toHaveLength(3)

  // A new store over the same memory starts with the saved rooms, but loaded stays false until a
  // request succeeds.
  const afterStart = new TarnbotRoomsStore({ clock, command, isAppActive: () => true, computerStore: memory })
  expect(afterStart.snapshot()).toMatchObject({ rooms: [{ id: 'new' }], loaded: false })
})

test('in the background, rooms are read each time when a chat needs the user, but not for other changes', async () => {
  const computer = new ScriptedComputer()
  const { live } = computer.adapter
  let [isWaiting, reads] = [false, 0]
  const command = (async () => {
    reads++
    return { rooms: [{ id: 'watch', waiting: isWaiting }] }
  }) as unknown as RunCommand
  const computerStore = { read: () => null, write: () => {} }
  const store = new TarnbotRoomsStore({
    clock: computer.clock,
    command,
    isAppActive: () => false,
    computerStore,
  })
  live.onShell(() => {})
  const updateThread = async (id: string, hasPendingUserInput: boolean) => {
    isWaiting = id === 'moth' ? hasPendingUserInput : isWaiting
    const thread = sampleThread({ id, hasPendingUserInput, updatedAt: `${reads}` })
    computer.link.push('orchestration.subscribeShell', { kind: 'thread-upserted', thread })
    await settle()
    return store.snapshot().rooms[0]?.waiting
  }
  const stop = store.startPollingInBackground(live)
  await settle()
  expect(reads).toBe(1)
  for (const needsUser of [true, false, true]) {
    expect(await updateThread('moth', needsUser)).toBe(needsUser)
    await updateThread('other', false)
  }
  // One read at the start and one for each of the three changes to moth make four; other never
  // waited, so its updates add none.
  expect(reads).toBe(4)
  stop()
  // The loop left moth waiting, so this update would cause a read if the listener were still
  // attached.
  await updateThread('moth', false)
  await computer.clock.advance(ROOMS_POLL_MS)
  expect(reads).toBe(4)
})
