/*
 * Checks which cards the chat home shows and in which order, and the labels of a new chat's
 * workspace. The card test sends its data through `recentConversations` before `needsYou`, so it
 * also covers the row keys that the two share. The builders cast partial objects, so fields that
 * they leave out are undefined despite their types.
 */
import { expect, test } from 'vitest'
import { recentConversations } from '@/features/sessions/recentConversations'
import { t } from '@/i18n'
import type { Project, SessionSummary, Tarnbot, TarnbotRoom } from '@/tarn/adapter/workspaceCatalog'
import { needsYou } from './needsYouCards'
import { homeWorkspaceCues } from './workspaceCues'

const project = (fields: Partial<Project>) => ({ id: 'p', name: 'Lamp', branch: '', ...fields }) as Project
const chat = (id: string, updatedAt: number, waiting?: 'approval') =>
  ({ id, projectId: 'p', title: id, updatedAt, waiting }) as SessionSummary
const tarnbot = (id: string, lastActiveAt: number, status: Tarnbot['status']) =>
  ({ id, name: id, lastMessage: '', lastActiveAt, status }) as Tarnbot
const room = { id: 'r', name: 'Room', lastMessage: '', lastActiveAt: 9, waiting: false } as TarnbotRoom

test("cards for agents that can't continue come before cards with new messages, and nothing is listed twice", () => {
  const cards = (chats: SessionSummary[], tarnbotRoom = room, hiddenKeys: string[] = []) => {
    // Tarnbot 'a' is both unread and waiting, and must appear only as waiting. 'b' is merely
    // unread.
    const tarnbots = [tarnbot('a', 5, 'needs-you'), tarnbot('b', 6, 'idle')]
    const rows = recentConversations({ chats, projects: [project({})], tarnbots, rooms: [tarnbotRoom] })
    const unread = new Set(['tarnbot:a', 'tarnbot:b', 'room:r'])
    // 'c3' is also the id of a chat in the first call, where its hub card must be dropped.
    // 'worker' has no such chat and keeps its card.
    const waitingHubChats = ['c3', 'worker'].map(
      id => ({ id, hubId: 'h', name: 'Season', own: false, busy: true, waiting: 'approval' }) as const,
    )
    return needsYou({ rows, unread, hiddenKeys, waitingHubChats, newRuns: 5 }).map(
      ({ kind, key }) => `${kind} ${key}`,
    )
  }
  // The chat 'idle' is newer than the waiting ones but gets no card, since it doesn't wait. Within
  // each group, the newest comes first: the room at 9 precedes Tarnbot 'b' at 6.
  expect(cards([chat('idle', 8), ...[1, 2, 3].map(at => chat(`c${at}`, at, 'approval'))])).toEqual([
    'waiting tarnbot:a',
    'waiting chat:c3',
    'waiting chat:c2',
    'waiting chat:c1',
    'hub hub:worker',
    'replied room:r',
    'replied tarnbot:b',
    'runs runs',
  ])
  // A room that waits moves ahead of Tarnbot 'a', as 9 is later than 5, even though it is also
  // working.
  expect(cards([], { ...room, working: true, waiting: true })[0]).toBe('waiting room:r')
  // New messages in hidden conversations have no card.
  expect(cards([], room, ['tarnbot:a', 'room:r'])).toEqual([
    'waiting tarnbot:a',
    'hub hub:c3',
    'hub hub:worker',
    'replied tarnbot:b',
    'runs runs',
  ])
})

test.each([
  [{ copy: 'new' }, 'New copy', undefined],
  [{}, 'Local', 'main'],
  [{ copy: '/copies/quiet', copyName: 'quiet' }, 'quiet', undefined],
  [{ copy: '/copies/quiet' }, '/copies/quiet', undefined],
])('the cues of a new chat in %j show the copy %s and the branch %s', (workspace, modeLabel, branchLabel) => {
  // The spaces around the branch name check that the label is trimmed.
  const cues = homeWorkspaceCues({ project: project({ branch: ' main ' }), ...workspace }, t)
  expect(cues).toMatchObject({ modeLabel })
  expect(cues?.branchLabel).toBe(branchLabel)
})

test('a chat without a project has no cues', () => {
  expect(homeWorkspaceCues({ project: project({ container: true }) }, t)).toBeNull()
})
