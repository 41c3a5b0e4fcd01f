/*
 * Pins down the rules for stored list preferences: how damaged data is read, how folders are
 * named, moved and deleted, and when a room counts as unread or needs attention. The functions
 * return their result instead of changing their input, so the steps build on earlier results, and
 * `toBe` marks the cases where the same object must come back.
 */
import { expect, test } from 'vitest'
import type { TarnbotRoom } from '../adapter/workspaceCatalog'
import { INVALID } from '../shapes/shapes'
import {
  DEFAULT_TARNBOT_PREFS,
  isRoomUnread,
  roomNeedsAttention,
  tarnbotPrefsShape,
  withConversationInFolder,
  withFolderMoved,
  withFolderRenamed,
  withNewFolder,
  withoutFolder,
  withRoomSeen,
} from './tarnbotListPreferences'

test('a damaged field of the stored preferences doesn’t affect the others', () => {
  // The number and the word have the wrong type for their fields and give way to null and an empty
  // list, while the list of muted IDs loses just its null entry.
  const stored = { leadId: 7, mutedIds: ['a', null], folders: 'none', hiddenKeys: ['tarnbot:a'] }
  expect(tarnbotPrefsShape(stored)).toEqual({
    ...DEFAULT_TARNBOT_PREFS,
    mutedIds: ['a'],
    hiddenKeys: ['tarnbot:a'],
  })
  expect(tarnbotPrefsShape('odd')).toBe(INVALID)
})

test('folders have unique names, can be reordered, and release their conversations when they are deleted', () => {
  const now = 1_700_000_000_000
  const work = withNewFolder(DEFAULT_TARNBOT_PREFS, ' Client work ', now, 'room:a')!
  expect(work.folder.id).toBe(`f-client-work-${now.toString(36)}`)
  expect(work.prefs.folderByConversation).toEqual({ 'room:a': work.folder.id })
  // Names are compared trimmed and in lower case, so this one is taken.
  expect(withNewFolder(work.prefs, 'client WORK', now)).toBeNull()
  // A folder isn't compared with itself, which lets a rename change only the case.
  expect(withFolderRenamed(work.prefs, work.folder.id, 'CLIENT WORK')?.folders[0]?.name).toBe('CLIENT WORK')

  const two = withNewFolder(work.prefs, '灯塔', now)!
  // No character of this name fits the ID's a-z and 0-9, so "group" takes the place of the empty
  // slug.
  expect(two.folder.id).toMatch(/^f-group-/)
  // The folder is already last: index 1 plus 1 is outside the list of two.
  expect(withFolderMoved(two.prefs, two.folder.id, 1)).toBe(two.prefs)
  expect(withFolderMoved(two.prefs, two.folder.id, -1).folders.map(({ name }) => name)).toEqual([
    '灯塔',
    'Client work',
  ])
  expect(withoutFolder(two.prefs, work.folder.id)).toMatchObject({
    folders: [two.folder],
    folderByConversation: {},
  })
  expect(withConversationInFolder(two.prefs, 'room:a', null).folderByConversation).toEqual({})
})

test('a room’s last seen time never moves back, whatever the room’s ID is', () => {
  // Plain objects inherit a `constructor`, so only the record's own keys may count as seen times.
  const prefs = withRoomSeen(DEFAULT_TARNBOT_PREFS, 'constructor', 5)
  expect(prefs.roomSeen).toEqual({ constructor: 5 })
  expect(withRoomSeen(prefs, 'constructor', 5)).toBe(prefs)
})

/**
 * Unread as it stands: it has a message, and its activity at 20 is later than the user's own at
 * 10.
 */
const room: TarnbotRoom = {
  id: 'watch',
  name: 'Night watch',
  section: '',
  responder: 'mentions',
  members: [],
  working: false,
  waiting: false,
  lastMessage: 'Ada: The lamp is lit',
  lastCarries: null,
  lastActiveAt: 20,
  saidAt: 10,
}

// Activity must be later than both the visit and the user's own message: 20 beats a visit at 19
// but not one at 20, and with `saidAt` 20 the visit at 5 no longer matters.
test.each<[string, Partial<TarnbotRoom>, Record<string, number>, boolean]>([
  ['a room that was never opened', {}, {}, true],
  ['a room without messages', { lastMessage: '' }, {}, false],
  ['a reply after the last visit', {}, { watch: 19 }, true],
  ['a reply that was already seen', {}, { watch: 20 }, false],
  ['a message that the user wrote at the computer', { saidAt: 20 }, { watch: 5 }, false],
  ['a reply that is still being written', { working: true }, { watch: 5 }, false],
])('whether a room is unread: %s', (_, change, seenTimes, isUnread) => {
  expect(isRoomUnread({ ...room, ...change }, seenTimes)).toBe(isUnread)
})

test('a hidden room needs attention only if it is waiting for the user', () => {
  const hidden = { roomSeen: {}, hiddenKeys: ['room:watch'] }
  expect(roomNeedsAttention(room, { ...hidden, hiddenKeys: [] })).toBe(true)
  expect(roomNeedsAttention(room, hidden)).toBe(false)
  expect(roomNeedsAttention({ ...room, waiting: true }, hidden)).toBe(true)
})
