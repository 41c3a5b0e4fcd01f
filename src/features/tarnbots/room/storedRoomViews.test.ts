/*
 * Checks what remains of a room after it's stored on the phone and read back, and what
 * `TarnbotRoomStore` does with such a view when requests fail. The first test stores one room
 * after another in the same in-memory store, so its later steps depend on the earlier ones. The
 * second starts from a stored view and lets two requests fail in different ways.
 */
import { expect, test, vi } from 'vitest'
import { systemClock } from '@/tarn/clock'
import { ComputerStores } from '@/tarn/perComputerStorage'
import type { RoomView } from '@/tarn/tarnbots/chatRoomData'
import { createIdleRoomView, readStoredRoomView, storeRoomViewOnPhone } from './storedRoomViews'
import { TarnbotRoomStore } from './tarnbotRoomStore'

const ada = { id: 'ada', name: 'Ada', icon: 'tarnbot-pebble', color: 'violet' }

/**
 * Sets `working` and `held` on top of the idle view, so that a test can tell whether storing drops
 * them.
 */
function roomWith(id: string, lines: readonly string[]): RoomView {
  const entries = lines.map((text, index) => ({
    id: `${id} ${index}`,
    text,
    at: index,
    member: index % 2 ? ada : null,
    own: index % 2 === 0,
    streaming: false,
    files: [{ id: 'a', name: 'plan.md', ref: { path: 'docs/plan.md' } }],
  }))
  const lastMessageFields = { lastMessage: '', lastCarries: null, lastActiveAt: 7 }
  const room = {
    id,
    name: id,
    section: '',
    responder: 'lead',
    members: [ada],
    working: true,
    waiting: false,
    ...lastMessageFields,
  }
  return { ...createIdleRoomView(room), working: true, held: [ada], entries }
}

test('restores the last opened rooms with their last messages, and without any activity', () => {
  const texts = new Map<string, string>()
  const store = {
    get: (key: string) => texts.get(key) ?? null,
    set: (key: string, text: string) => void texts.set(key, text),
    remove: (key: string) => void texts.delete(key),
    keys: () => [...texts.keys()],
  }
  const computerStore = new ComputerStores(store).of('computer')
  const watch = roomWith('watch', ['Who has the night?', 'I do.'])
  storeRoomViewOnPhone(computerStore, watch)
  expect(readStoredRoomView(computerStore, 'watch')).toEqual({ ...watch, working: false, held: [] })
  // `question` must be missing, not null. Null would mean that nobody asks anything, and the room would move a
  // half-finished answer into the draft.
  expect(readStoredRoomView(computerStore, 'watch')?.question).toBeUndefined()
  // Of the 200 messages, the newest 30 are considered. Counted from the end, four make 36,000
  // characters and a fifth would make 45,000, over the limit of 40,000, so 196 to 199 remain.
  storeRoomViewOnPhone(computerStore, roomWith('long', Array(200).fill('x'.repeat(9000))))
  expect(readStoredRoomView(computerStore, 'long')?.entries.map(({ id }) => id)).toEqual([
    'long 196',
    'long 197',
    'long 198',
    'long 199',
  ])
  // With "watch" and "long" these make five rooms. Only four are kept, newest first, so "watch"
  // drops out.
  for (const id of ['a', 'b', 'c']) storeRoomViewOnPhone(computerStore, roomWith(id, ['hello']))
  expect(readStoredRoomView(computerStore, 'watch')).toBeNull()
})

test('hides the stored messages if the first response says that the room was deleted', async () => {
  const notFoundError = Object.assign(new Error('gone'), { code: 'room_not_found' })
  // The first error has no code and says nothing about the room, so the stored view stays. The
  // second has a room error code.
  const fetchRoom = vi.fn().mockRejectedValueOnce(new Error('no link')).mockRejectedValueOnce(notFoundError)
  const reader = new TarnbotRoomStore(systemClock, fetchRoom, roomWith('watch', ['hello']))
  await reader.refresh()
  expect(reader.snapshot().view?.entries).toHaveLength(1)
  await reader.refresh()
  expect(reader.snapshot()).toEqual({ view: null, error: notFoundError })
})
