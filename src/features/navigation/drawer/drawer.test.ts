/*
 * Checks the functions that turn chats, Tarnbots, projects and pages into drawer rows, using plain
 * data and no rendering. Small factories build the inputs, and `rowsOf` sends chats through the
 * real `recentConversations`, so the builders get rows of the shape they see in the app. The cases
 * follow the data: first pinned items and project groups, then `buildBrowseRows`, which flattens
 * such lists and applies folding and limits, then merged search results and the mapping from a
 * path to a row key. The three projects are shared by most cases, so changing one affects several
 * expectations.
 */
import { expect, test, vi } from 'vitest'
import { recentConversations } from '@/features/sessions/recentConversations'
import type { SessionSummary, Tarnbot } from '@/tarn/adapter/workspaceCatalog'
import type { ThreadSearchHit } from './conversationSearch'
import { buildDrawerPinnedItems, buildProjectDrawerGroups, type DrawerProject } from './drawerItems'
import {
  buildBrowseRows,
  type DrawerExpansionState,
  INITIAL_DRAWER_EXPANSION,
  toggleInSet,
} from './drawerRows'
import { mergeSearchResults } from './mergeSearchResults'
import { drawerRowKeyForPath } from './useDrawerNavigation'

// An empty module is enough, because nothing called here navigates. It keeps the real router from
// being loaded through the imports.
vi.mock('expo-router', () => ({}))

const project = (id: string, fields: Partial<DrawerProject> = {}) =>
  ({ id, name: id, color: '#111111', ...fields }) as DrawerProject
const lamp = project('lamp', { mascot: 'rocket' })
const log = project('log', { coordinatorColor: 'teal' })
/**
 * A container isn't shown as a project: it gets no group and no pinned row, and its chats are
 * listed on their own.
 */
const home = project('home', { name: '', container: true })
const projects = [home, lamp, log]
/**
 * Chats belong to `lamp` unless a case says otherwise, and the title equals the id, so
 * expectations can name either.
 */
const chat = (id: string, updatedAt: number, fields: Partial<SessionSummary> = {}) =>
  ({ id, projectId: 'lamp', title: id, updatedAt, busy: false, ...fields }) as SessionSummary
const bot = (id: string, status: Tarnbot['status']) =>
  ({ id, name: id, color: '', status, lastMessage: '', lastActiveAt: 99 }) as Tarnbot
const rowsOf = (...chats: SessionSummary[]) => recentConversations({ chats, projects })

test('pinned items are grouped by kind; a working Tarnbot is listed without being pinned', () => {
  const pinnedChats = rowsOf(
    chat('a', 1, { waiting: 'question' }),
    chat('b', 2, { projectId: 'home' }),
  ).toReversed()
  // Each input includes something that must be dropped: the Tarnbot `idle` is neither pinned nor
  // working, `p3` is pinned but in the trash, and `home` is a pinned container.
  const items = buildDrawerPinnedItems({
    pinnedChats,
    tarnbots: [bot('idle', 'idle'), bot('kept', 'idle'), bot('news', 'working'), bot('works', 'working')],
    projects,
    spacePages: [
      { id: 'p1', title: '', kind: 'board', pinned: true },
      { id: 'p2', title: 'Sums', kind: 'sheet', pinned: true },
      { id: 'p3', title: 'Gone', kind: 'slides', pinned: true, trashedAt: '2026-01-01' },
    ],
    unreadTarnbots: new Set(['news']),
    pinnedTarnbotIds: new Set(['kept']),
    pinnedProjectIds: new Set(['log', 'lamp', 'home']),
  })
  // `news` is both working and unread, and unread wins, so its status is "waiting". Projects come
  // out in the order of `projects`, not in the order of the pinned ids, where `log` is first. Chat
  // `a` has the icon of a project chat, while `b` lives in the container and gets the plain one.
  expect(items.map(({ key, icon, status }) => `${key} ${icon} ${status}`)).toEqual([
    'pinned:chat:a code waiting',
    'pinned:chat:b chat idle',
    'pinned:tarnbot:kept bot idle',
    'pinned:tarnbot:news bot waiting',
    'pinned:tarnbot:works bot working',
    'pinned:project:lamp sunrise idle',
    'pinned:project:log folder idle',
    'pinned:space:p1 note idle',
    'pinned:space:p2 table idle',
  ])
  // `log` has both colors, and the coordinator's "teal" replaces "#111111".
  expect(items.flatMap(({ accentColor, kind }) => (kind === 'pinned-project' ? accentColor : []))).toEqual([
    '#111111',
    'teal',
  ])
})

test('chats are listed below their project, pinned ones first, then the newest; all others have a list of their own', () => {
  // `a` and `b` have the same time and `b` is passed first, yet `a` is expected first, so the
  // order of the input doesn't settle a tie. It also shows that a waiting chat isn't moved up.
  const recents = recentConversations({
    chats: [
      chat('old pin', 1, { pinned: true }),
      chat('b', 5, { waiting: 'approval' }),
      chat('a', 5),
      chat('alone', 3, { projectId: 'home', pinned: true }),
    ],
    projects,
    tarnbots: [bot('ada', 'idle')],
    rooms: [],
  })
  const { projectGroups, standaloneRows } = buildProjectDrawerGroups({ projects, recents })
  expect(
    projectGroups.map(group => [group.project.id, group.hasWaiting, group.threads.map(row => row.chat.id)]),
  ).toEqual([
    ['lamp', true, ['old pin', 'a', 'b']],
    ['log', false, []],
  ])
  // `alone` precedes `ada` although it is older, 3 against 99, because it is pinned.
  expect(standaloneRows.map(({ key }) => key)).toEqual(['chat:alone', 'tarnbot:ada'])
})

// Muting either the chat's project or the hub it came from is enough to remove the mark. Muting
// `season` has no effect on a chat without that `hubId`, which is the one case that stays marked.
// `log` has no chats and is never marked.
test.each([
  ['lamp', {}, false],
  ['lamp', { hubId: 'season' }, false],
  ['season', {}, true],
  ['season', { hubId: 'season' }, false],
])('with “%s” muted, a project with a waiting chat %j is marked: %s', (mutedId, origin, isMarked) => {
  const recents = rowsOf(chat('a', 1, { waiting: 'approval', ...origin }))
  const { projectGroups } = buildProjectDrawerGroups({ projects, recents, mutedIds: new Set([mutedId]) })
  expect(projectGroups.map(({ hasWaiting }) => hasWaiting)).toEqual([isMarked, false])
})

// The first case sits exactly on the limits of 8, 3 and 24, where no "more" row may appear. The
// second exceeds each by one, so each list gets its own.
test.each([
  [8, 3, 24, []],
  [9, 4, 25, ['more:project:lamp', 'more:pinned', 'more:recents']],
])(
  'of %i chats, %i pinned items and %i other conversations, only the first are shown until the list is expanded',
  (chats, pins, others, more) => {
    const many = (count: number, fields = {}) =>
      rowsOf(...Array.from({ length: count }, (_, i) => chat(`c${i}`, i, fields)))
    const lists = {
      groups: [{ project: lamp, threads: many(chats), hasWaiting: false }],
      pinned: buildDrawerPinnedItems({
        pinnedChats: many(pins),
        tarnbots: [],
        projects,
      }),
      recents: many(others, { projectId: 'home' }),
    }
    const counts = (folding: DrawerExpansionState) => {
      const rows = buildBrowseRows(lists, folding)
      const count = (kind: string) => rows.filter(({ entryKind }) => entryKind === kind).length
      return [count('project-thread'), count('pinned'), count('recent')]
    }
    // The key of a "more" row is also the value that goes into `expandedLists`, which is why these
    // keys can be passed straight back below to expand everything.
    const keys = buildBrowseRows(lists, INITIAL_DRAWER_EXPANSION).flatMap(row =>
      row.entryKind === 'more' ? row.key : [],
    )
    expect(keys).toEqual(more)
    expect(counts(INITIAL_DRAWER_EXPANSION)).toEqual([8, 3, 24])
    expect(counts({ ...INITIAL_DRAWER_EXPANSION, expandedLists: new Set(keys) })).toEqual([
      chats,
      pins,
      others,
    ])
    // Folding hides the pinned items and the project's chats completely, beyond what the limits
    // do. The other conversations aren't affected and stay cut at 24.
    const folded = {
      ...INITIAL_DRAWER_EXPANSION,
      pinnedCollapsed: true,
      collapsedProjects: toggleInSet(new Set(), 'lamp'),
    }
    expect(counts(folded)).toEqual([0, 0, 24])
    // Empty lists produce no rows at all, so no heading is left standing alone.
    expect(buildBrowseRows({ groups: [], pinned: [], recents: [] }, INITIAL_DRAWER_EXPANSION)).toEqual([])
  },
)

test('a chat that waits for the user is never hidden behind “Show more”', () => {
  // `c0` is the newest, so the limit of 8 covers `c0` to `c7`. The waiting chat `c10` lies beyond
  // it.
  const chats = Array.from({ length: 12 }, (_, i) =>
    chat(`c${i}`, 99 - i, i === 10 ? { waiting: 'question' } : {}),
  )
  const groups = [{ project: lamp, threads: rowsOf(...chats), hasWaiting: true }]
  const keys = buildBrowseRows({ groups, pinned: [], recents: [] }, INITIAL_DRAWER_EXPANSION).map(
    ({ key }) => key,
  )
  // `c10` is added after the eighth chat, and the "more" row still follows for `c8`, `c9` and
  // `c11`.
  expect(keys.slice(-3)).toEqual(['project:lamp:chat:c7', 'project:lamp:chat:c10', 'more:project:lamp'])
})

test("search results list each chat once, with the matching excerpt and with the user's own edits applied", () => {
  // A hit may come without its session. Such a hit can be shown only if the chat is already known
  // from the lists, as `listed` is and `archived` isn't.
  const hit = (threadId: string, session?: SessionSummary): ThreadSearchHit => {
    return { threadId, excerpt: `said in ${threadId}`, matchCount: 2, session }
  }
  // `fog horn` and `renamed` appear in both sources with different titles, and the listed one
  // counts. So "stale fog" isn't shown, and `renamed` is left out because its current title no
  // longer contains "fog". `elsewhere` is dropped for its unknown project.
  const results = mergeSearchResults({
    query: 'fog',
    sessions: [chat('fog horn', 9), chat('listed', 1), chat('renamed', 1)],
    titleMatches: [
      chat('fog horn', 2, { title: 'stale fog' }),
      chat('old fog', 3),
      chat('renamed', 1, { title: 'fog' }),
    ],
    hits: [
      hit('listed'),
      hit('fog horn'),
      hit('said', chat('said', 4)),
      hit('deleted', chat('deleted', 5)),
      hit('elsewhere', chat('elsewhere', 6, { projectId: 'unknown' })),
      hit('archived'),
    ],
    projects,
    tarnbots: [],
    rooms: [],
    // Returning null removes a row, and returning a changed copy replaces it. This also has to
    // reach chats known only from a hit, such as `deleted` and `said`.
    edited: row => (row.id === 'deleted' ? null : row.id === 'said' ? { ...row, title: 'Renamed' } : row),
  })
  const titles = results.map(({ row, searchHit }) => {
    return [row.kind === 'chat' && row.chat.title, searchHit?.excerpt]
  })
  // Title matches come first, then chats found only by their messages, in the order of the hits:
  // `listed` precedes `said` although it is older, 1 against 4.
  expect(titles).toEqual([
    ['fog horn', 'said in fog horn'],
    ['old fog', undefined],
    ['listed', 'said in listed'],
    ['Renamed', 'said in said'],
  ])
})

// The id is decoded, so "c%20d" becomes "c d" and equals the key built from the chat's real id.
// The project in the path isn't part of the key, and a path without a conversation gives
// undefined, so no row is highlighted.
test.each([
  ['/project/p/session/c%20d', 'chat:c d'],
  ['/tarnbot/ada', 'tarnbot:ada'],
  ['/tarnbot-room/crew', 'room:crew'],
  ['/settings', undefined],
])('the path %s highlights the row %s', (path, key) => expect(drawerRowKeyForPath(path)).toBe(key))
