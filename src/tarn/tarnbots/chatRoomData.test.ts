/*
 * Runs raw room records through the shapes and checks what the phone makes of them: entries,
 * deliveries, the row in a list, and the grouping of the roster. Most tests build their room with
 * `readDetail`, so defaults and dropped fields are exercised together with the view code. The
 * tests share no mutable state; the one that needs a `RoomCache` creates its own.
 */
import { expect, test } from 'vitest'
import type { Tarnbot } from '../adapter/workspaceCatalog'
import { readValue } from '../shapes/shapes'
import { phoneRoom, phoneRoomView, receivedRoomDetailShape, receivedRoomSummaryShape } from './chatRoomData'
import { RoomCache } from './roomCache'
import { roomErrorCode } from './roomErrors'
import { rosterSections } from './tarnbotListSections'

/**
 * Takes a single digit, since a 0 already stands before it.
 */
const at = (second: number) => `2026-05-02T07:00:0${second}.000Z`
/**
 * A null `senderId` leaves the key out, which is how a line of the user looks. `more` comes last,
 * so it can replace the text or the time.
 */
const line = (id: string, senderId: string | null, more = {}) => ({
  id,
  ...(senderId && { senderId }),
  text: id,
  createdAt: at(1),
  ...more,
})
const file = (name: string, mimeType: string) => ({ type: 'file', id: name, name, mimeType, sizeBytes: 1 })

/**
 * `room` is spread after the defaults and can override them. Tom is hidden, so he still gives his
 * name to old lines but is missing from the room's members.
 */
function readDetail(room: object, replies: object[] = []) {
  const members = [
    { id: 'ada', name: 'Ada', threadId: 'ada-here' },
    { id: 'moth', name: 'Moth' },
    { id: 'tom', name: 'Tom', hidden: true },
  ]
  const parsed = readValue(
    receivedRoomDetailShape,
    { room: { id: 'room', name: 'Watch', members, ...room }, replies },
    'test',
  )
  if (!parsed) throw new Error('The room is odd')
  return parsed
}

// Reply "two" repeats the ID of a line and "blank" has neither text nor files, so both are
// dropped. "four" is appended after "three" but is two seconds older, which forces the sort;
// entries with equal times keep their order. Its image is withheld while it streams.
test('sorts replies in among the lines, and doesn’t attribute the lines of a deleted Tarnbot to the user', () => {
  const { entries } = phoneRoomView(
    readDetail(
      { lines: [line('one', null), line('two', 'tom'), line('three', 'gone', { createdAt: at(3) })] },
      [
        { memberId: 'ada', message: { id: 'two', text: 'told already', createdAt: at(1) } },
        { memberId: 'ada', message: { id: 'blank', text: ' ', createdAt: at(1) } },
        {
          memberId: 'ada',
          message: {
            id: 'four',
            text: 'half a',
            createdAt: at(1),
            streaming: true,
            attachments: [file('a.png', 'image/png')],
          },
        },
      ],
    ),
  )
  expect(
    entries.map(({ id, member, own, files }) => [id, member?.name ?? (own ? 'me' : '?'), files.length]),
  ).toEqual([
    ['one', 'me', 0],
    ['two', 'Tom', 0],
    ['four', 'Ada', 0],
    ['three', '?', 0],
  ])
})

// The lowest rank wins: queued (1) replaces failed (2), and of two running deliveries (both 0) the
// first stays. "constructor" must not pass as a state just because objects inherit that name.
test.each([
  [['running waiting', 'queued'], 'waiting'],
  [['failed', 'queued'], 'queued'],
  [['running first', 'running second'], 'running'],
  [['done', 'constructor'], undefined],
])('shows only one of the deliveries %j: %s', (deliveries, shownState) => {
  const room = readDetail({
    deliveries: deliveries.map(delivery => {
      const [state, error] = delivery.split(' ')
      return { memberId: 'ada', state, waiting: error === 'waiting', error }
    }),
    held: ['moth', 'nobody'],
  })
  const view = phoneRoomView(room)
  expect(view.deliveries.map(({ state }) => state)).toEqual(shownState ? [shownState] : [])
  if (shownState === 'running')
    expect(view.deliveries[0]).toMatchObject({ error: 'first', threadId: 'ada-here' })
  // "nobody" isn't a member, so it has no face and is left out.
  expect(view.held.map(({ name }) => name)).toEqual(['Moth'])
})

// A sender who is no longer a member gets no name prefix. One file that isn't an image is enough
// to turn "photo" into "file".
test.each([
  [line('hello', 'tom'), 'Tom: hello', null],
  [line('hello', 'gone'), 'hello', null],
  [line('x', null, { text: ' ', attachments: [file('a', 'image/png')] }), '', 'photo'],
  [line('x', null, { attachments: [file('a', 'image/png'), file('b', '')] }), 'x', 'file'],
])('the row of a room shows its last line', (last, lastMessage, lastCarries) => {
  const { room } = readDetail({ lines: [line('first', 'ada'), last] })
  // The summary shape keeps at most two lines, yet the row must come out the same as from the full
  // room.
  const roomSummary = readValue(receivedRoomSummaryShape, room, 'test')
  expect(roomSummary && phoneRoom(roomSummary)).toEqual(phoneRoom(room))
  expect(phoneRoom(room)).toMatchObject({ lastMessage, lastCarries })
  expect(phoneRoom(room).members.map(({ name }) => name)).toEqual(['Ada', 'Moth'])
})

test('an unchanged response gives the same view, and a new line leaves the other entries as they are', () => {
  const rooms = new RoomCache()
  const lines = [line('one', null), line('two', 'ada')]
  // The clone gives every call new objects, so the same view can only come back by comparing
  // contents.
  const createView = (more: object[] = []) =>
    rooms.reuseUnchangedRoomView({
      ...phoneRoomView(structuredClone(readDetail({ lines: [...lines, ...more] }))),
      question: null,
    })
  const view = createView()
  expect(createView()).toBe(view)
  const next = createView([line('three', 'moth')])
  expect(next.entries.slice(0, 2).every((entry, i) => entry === view.entries[i])).toBe(true)
})

test.each([
  [{ code: 'room_not_found' }, 'room_not_found'],
  [new Error('Failed: tarnbot.members_changed.'), 'members_changed'],
  [new Error('tarnbot.new_code'), 'new_code'],
  [{ code: 'UNSUPPORTED', message: 'tarnbot.members_changed' }, null],
  [{ code: 'constructor' }, null],
  [null, null],
])('the failure %j is the room error %s', (failure, code) => {
  expect(roomErrorCode(failure)).toBe(code)
})

test('sorts the roster into the lead, folders, sections of the computer, and the rest', () => {
  const tarnbots = ['ada', 'moth', 'constructor'].map(
    (name, i) => ({ id: name, name, lastActiveAt: 9 - i }) as Tarnbot,
  )
  const rooms = ['b', 'a', ''].map((section, i) => ({
    ...phoneRoom(readDetail({}).room),
    id: `r${i}`,
    section,
  }))
  const arrangement = {
    tarnbots,
    rooms,
    leadId: 'moth',
    folders: [
      { id: 'f', name: 'Mine' },
      { id: 'empty', name: 'Empty' },
    ],
    folderByConversation: { 'room:r0': 'f' },
    hiddenKeys: ['tarnbot:ada'],
    showHidden: false,
    query: '',
  }
  // Drops the kind before the colon in each key; an empty folder leaves nothing after its ID.
  const describeSections = (change = {}) =>
    rosterSections({ ...arrangement, ...change }).map(
      ({ id, entries }) => `${id}: ${entries.map(({ key }) => key.split(':')[1])}`,
    )
  // Room r0 has section "b", but its folder takes precedence, so no such section appears. Ada is
  // hidden.
  expect(describeSections()).toEqual([
    'lead: moth',
    'folder:f: r0',
    'folder:empty: ',
    'section:a: r1',
    'rest: constructor,r2',
  ])
  expect(describeSections({ query: ' ADA ', showHidden: true })).toEqual(['rest: ada'])
})
