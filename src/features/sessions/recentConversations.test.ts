/*
 * Checks how recent conversations are searched, sorted, described and grouped. Fixtures first pass
 * through `recentConversations`, and the resulting rows then go to `recentLine`, `chatRowLabel` or
 * `groupRecents`. Times are either small numbers, where only their order counts, or local dates
 * that are compared with a fixed local time.
 */
import { expect, test } from 'vitest'
import type { Project, SessionSummary, Tarnbot, TarnbotRoom } from '@/tarn/adapter/workspaceCatalog'
import { groupLabel, groupRecents } from './recentConversationGroups'
import { chatRowLabel, recentConversations, recentLine } from './recentConversations'

const projects = [
  { id: 'lamp', name: 'Lighthouse' },
  { id: 'home', name: '', container: true },
] as Project[]
const chat = (id: string, updatedAt: number, fields: Partial<SessionSummary> = {}) =>
  ({ id, projectId: 'lamp', title: `Chat ${id}`, updatedAt, busy: false, ...fields }) as SessionSummary
const tarnbot = { id: 'ada', name: 'Ada', lastMessage: 'The lamp turns', lastActiveAt: 0, status: 'idle' }
const room = { id: 'r', name: 'Crew', lastMessage: 'hi', lastActiveAt: 7, working: true, waiting: false }
const companions = { tarnbots: [tarnbot as Tarnbot], rooms: [room as TarnbotRoom] }

// The expected keys are in display order. Both chats at time 9 tie, so their keys decide; then
// come the room at 7, the chat at 1 and the Tarnbot at 0. “lamp” is also a project id, but finds
// only the Tarnbot's message, because ids aren't searched.
test.each([
  ['', ['chat:a', 'chat:b', 'room:r', 'chat:home', 'tarnbot:ada']],
  ['  LIGHT ', ['chat:a', 'chat:b']],
  ['chat b', ['chat:b']],
  ['lamp', ['tarnbot:ada']],
  ['who’s', ['chat:home']],
])('searching for “%s” finds titles, project names and last messages', (query, keys) => {
  // The second `a` is newer but is dropped, because the first row of a chat wins. `hidden` is left
  // out because its project isn't in `projects`.
  const chats = [
    chat('b', 9),
    chat('a', 9),
    chat('a', 99, { title: 'again' }),
    chat('home', 1, { projectId: 'home', title: "Who's there" }),
    chat('hidden', 99, { projectId: 'gone' }),
  ]
  const rows = recentConversations({ chats, projects, query, ...companions })
  expect(rows.map(({ key }) => key)).toEqual(keys)
  expect(recentConversations({ chats, projects, query, ...companions, limit: 0 })).toEqual([])
})

/**
 * Months count from 0, so this is noon on Wednesday, 4 March 2026.
 */
const now = new Date(2026, 2, 4, 12).getTime()

test.each([
  [{ busy: true, waiting: 'approval' }, 'waiting', 'Needs you'],
  [{ busy: true }, 'working', 'Working…'],
  [{}, 'idle', 'Yesterday'],
] as const)('a chat with %j has the status "%s" and shows “%s”', (fields, status, text) => {
  const [row] = recentConversations({
    chats: [chat('a', new Date(2026, 2, 3, 9).getTime(), fields)],
    projects,
  })
  expect(recentLine(row!, now)).toEqual({ status, text })
  expect(chatRowLabel('Fix it', row!.project, text)).toBe(`Fix it, in Lighthouse, ${text}`)
})

test('a room shows that it waits for the user, even while others work there', () => {
  const rooms = [{ ...room, waiting: true } as TarnbotRoom]
  const [row] = recentConversations({ chats: [], projects, tarnbots: [], rooms })
  expect(recentLine(row!, now)).toEqual({ status: 'waiting', text: 'Needs you' })
})

test('a room at work shows “Working…”, and a Tarnbot that was never active shows nothing', () => {
  // The room was active at 7 and the Tarnbot at 0, so the room comes first.
  const [working, silent] = recentConversations({ chats: [], projects, ...companions })
  expect([recentLine(working!, now).text, recentLine(silent!, now).text]).toEqual(['Working…', ''])
})

test('groups conversations by calendar date', () => {
  const at = (...date: [number, number, number]) => new Date(...date, 9).getTime()
  // Sunday, 1 March is in the same month as the current day but before Monday's week start, so it
  // belongs to a month group.
  const chats = [
    chat('future', at(2099, 0, 1)),
    chat('tuesday', at(2026, 2, 3)),
    chat('monday', at(2026, 2, 2)),
    chat('sunday', at(2026, 2, 1)),
    chat('lastYear', at(2025, 2, 9)),
    chat('pinned', at(2025, 2, 8), { pinned: true }),
    chat('never', 0),
  ]
  const groups = groupRecents(recentConversations({ chats, projects }), at(2026, 2, 4))
  expect(groups.map(({ id, rows }) => `${id}: ${rows.map(({ key }) => key.slice(5))}`)).toEqual([
    'pinned: pinned',
    'today: future',
    'yesterday: tuesday',
    'week: monday',
    'month:2026-2: sunday',
    'month:2025-2: lastYear',
    'earlier: never',
  ])
  // `groupLabel` reads the real clock, so the label for March 2026 depends on the year of the test
  // run. It isn't among these last two.
  expect(groups.map(groupLabel).slice(-2)).toEqual(['March 2025', 'Earlier'])
})
