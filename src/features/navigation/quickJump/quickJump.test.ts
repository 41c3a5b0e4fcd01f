/*
 * Checks the quick-jump panel without rendering it: the rows built for each kind of tab, the
 * geometry that maps a finger to a row, and the navigation that follows a choice. The list tests
 * vary one shared input with a fixed time and compare rows as short strings. The navigation tests
 * replace the router with a recorder, so they compare which router method was called and with what
 * target.
 */
import { expect, test, vi } from 'vitest'
import type { Project, SessionSummary, Tarnbot, TarnbotRoom } from '@/tarn/adapter/workspaceCatalog'
import { navigateQuickJumpHref } from './navigateQuickJumpHref'
import { buildQuickJumpData, type QuickJumpInput } from './quickJumpPanelContent'
import {
  computeQuickJumpHorizontalPosition,
  estimateQuickJumpHeight,
  quickJumpHighlightIndex,
} from './quickJumpPanelGeometry'

/**
 * `vi.mock` is moved above the imports, so the array its factory uses has to be hoisted as well.
 */
const navigations = vi.hoisted(() => [] as unknown[])
vi.mock('expo-router', () => {
  const note = (method: string) => (to: unknown) => void navigations.push([method, to])
  return { router: { push: note('push'), replace: note('replace'), dismissTo: note('dismissTo') } }
})
vi.mock('expo-router/build/global-state/navigationRef', () => ({
  navigationRef: { getRootState: () => ({ routes: [] }) },
}))

/**
 * A fixed time keeps labels such as '5m' independent of the clock.
 */
const NOW = Date.parse('2026-06-01T12:00:00Z')
const MINUTE = 60_000
const ago = (minutes: number) => new Date(NOW - minutes * MINUTE).toISOString()

/**
 * A chat last active `minutes` before `NOW`. The time is a number here, whereas `ago` returns an
 * ISO string.
 */
const chat = (id: string, minutes: number, more: Partial<SessionSummary> = {}) =>
  ({
    id,
    projectId: 'lamp',
    title: id,
    branch: '',
    busy: false,
    updatedAt: NOW - minutes * MINUTE,
    ...more,
  }) as SessionSummary
const project = (id: string, more: Partial<Project> = {}) =>
  ({ id, name: id, color: '#123456', branch: '', busy: false, ...more }) as Project
/**
 * The sessions are out of order on purpose for the checks of sorting: 'a' and 'b' are equally old,
 * 'bot' is the newest but belongs to a Tarnbot, and 'loose' belongs to the container project.
 */
const INPUT: QuickJumpInput = {
  sessions: [
    chat('b', 5),
    chat('a', 5, { busy: true, waiting: 'question' }),
    chat('old', 4000),
    chat('bot', 0, { tarnbotId: 't' }),
    chat('loose', 1, { projectId: 'home', branch: 'main' }),
    chat('busy', 2, { busy: true, branch: 'tower' }),
    chat('older', 5000),
  ],
  projects: [
    project('home', { name: '', container: true }),
    project('lamp'),
    project('sea', { branch: 'tide' }),
  ],
  tarnbots: [],
  rooms: [],
  now: NOW,
}
/**
 * Writes each row as 'id | subtitle | status'. An idle row shows its time label instead of the
 * status, and missing parts are dropped, as in 'chat:loose | 1m'.
 */
const rows = (tab: Parameters<typeof buildQuickJumpData>[0], more: Partial<QuickJumpInput> = {}) =>
  buildQuickJumpData(tab, { ...INPUT, ...more }).items.map(({ id, subtitle, status, timeLabel }) =>
    [id, subtitle, status === 'idle' ? timeLabel : status].filter(Boolean).join(' | '),
  )

test('the chat tab lists the four newest chats, without those of Tarnbots', () => {
  // 'bot' is left out although it is the newest. 'a' and 'b' are both 5 minutes old, and 'a' comes
  // first although the input has 'b' first. 'old' and 'older' fall outside the four.
  expect(rows('home')).toEqual([
    'chat:loose | 1m',
    'chat:busy | lamp | working',
    'chat:a | lamp | waiting',
    'chat:b | lamp | 5m',
  ])
})

test('the computer tab lists only chats of projects, or all chats if none belongs to a project', () => {
  expect(rows('computer')[1]).toBe('computer:busy | lamp · tower | working')
  const loose = { sessions: [chat('loose', 1, { projectId: 'home', branch: 'main' })] }
  // The branch is the subtitle here; the chat tab shows none for the same kind of chat.
  expect(rows('computer', loose)).toEqual(['computer:loose | main | 1m'])
  const create = (projects: Project[]) =>
    buildQuickJumpData('computer', { ...INPUT, projects }).createAction.href
  // The container project comes first in the input, yet the new chat goes to 'lamp'. Without
  // projects the action leads to the computer page.
  expect(create(INPUT.projects.slice())).toEqual({ pathname: '/', params: { projectId: 'lamp' } })
  expect(create([])).toBe('/computer')
})

test('Tarnbots and rooms are in one list, and unread ones count as waiting', () => {
  const tarnbots = [
    { id: 'mo', name: 'Mo', status: 'needs-you', unread: 0, lastActiveAt: NOW - 9 * MINUTE },
    { id: 'li', name: 'Li', status: 'working', unread: 2, lastActiveAt: NOW - 3 * MINUTE },
  ] as Tarnbot[]
  const rooms = [{ id: 'r', name: 'Harbour', working: true, lastActiveAt: NOW - 3 * MINUTE }] as TarnbotRoom[]
  // Without sets of unread IDs the count decides: 'li' is working but has 2 unread, so it waits.
  // It ties with the room at 3 minutes; 'mo' is older and comes last.
  expect(rows('tarnbots', { tarnbots, rooms })).toEqual([
    'bot:li | waiting',
    'room:r | working',
    'bot:mo | waiting',
  ])
  // Given sets replace the count: 'li' is missing from the empty set and shows as working despite
  // its 2 unread. The room is unread, which wins over its work. 'mo' still waits because of its
  // own status.
  expect(
    rows('tarnbots', { tarnbots, rooms, unreadTarnbots: new Set(), unreadRooms: new Set(['r']) }),
  ).toEqual(['bot:li | working', 'room:r | waiting', 'bot:mo | waiting'])
})

test("archived and deleted items aren't listed", () => {
  const spaceItems = [
    { id: 'new', title: 'New', kind: 'page', updatedAt: ago(1) },
    { id: 'pin', title: '', kind: 'slides', pinned: true, updatedAt: ago(900) },
    { id: 'bin', title: 'Gone', kind: 'page', trashedAt: ago(1) },
    { id: 'new', title: 'Twice', kind: 'page', updatedAt: ago(0) },
  ]
  // The pinned item comes first although it is 900 minutes old, which makes 15h. Of two items with
  // the same ID the first is kept, so the label is '1m'.
  expect(rows('space', { spaceItems })).toEqual(['space:pin | 15h', 'space:new | 1m'])
  const automations = [
    { id: 'odd', name: 'Odd', updatedAt: 'soon' },
    { id: 'daily', name: 'Daily', updatedAt: ago(60) },
    { id: 'past', name: 'Past', updatedAt: ago(1), archivedAt: ago(1) },
  ]
  // A date that can't be parsed gives no time label and puts the task last, but doesn't remove it.
  expect(rows('tasks', { automations })).toEqual(['task:daily | 1h', 'task:odd'])
  const unsetFields = { archivedAt: null, coordinatorIcon: null, coordinatorColor: null }
  const hub = { ...unsetFields, needsYouCount: 0, working: false, updatedAt: NOW }
  const hubs = [
    { ...hub, id: 'z', name: 'Zoo' },
    { ...hub, id: 'a', name: 'Ark', working: true, needsYouCount: 1 },
    { ...hub, id: 'x', name: 'X', archivedAt: ago(1) },
  ]
  // Ark is working and also needs the user; waiting wins. An age of 0 reads 'now'.
  expect(rows('hubs', { hubs })).toEqual(['hub:a | waiting', 'hub:z | now'])
  expect(rows('projects')).toEqual(['project:lamp', 'project:sea | tide'])
  // A tab without a list of its own has no items, and its action just opens the page.
  expect(buildQuickJumpData('images', INPUT)).toMatchObject({
    items: [],
    createAction: { id: 'open:images', label: 'Open Images', href: '/images' },
  })
})

test.each([
  [10, 4, 0],
  [195, 4, -1],
  [205, 4, 4],
  [259, 4, 4],
  [260, 4, -1],
  [10, 0, -1],
  [61, 0, 0],
  [115, 0, 0],
  [-1, 4, -1],
])(
  'a finger %d points below the top of the first row, in a panel with %d items, is over row %d',
  (below, itemCount, row) => {
    // `below` counts from the top of the first row, but the function wants the position relative
    // to the tab bar. The panel's top is at -8 - height, and the first row starts 6 points lower.
    // So 10 points into the first row is 8 - height.
    const popoverHeight = estimateQuickJumpHeight(itemCount)
    const panel = { popoverLeft: 12, popoverWidth: 252, popoverHeight, gap: 8, itemCount }
    const pointerLocalY = below - 8 - popoverHeight + 6
    const over = (pointerWindowX: number) =>
      quickJumpHighlightIndex({ ...panel, pointerWindowX, pointerLocalY })
    // The panel spans x = 12 to 264. A finger 20 points left of it still counts, but one 30 points
    // away doesn't.
    expect([over(100), over(-8), over(-18)]).toEqual([row, row, -1])
  },
)

// Centered above x = 20, the panel would start at -106, so it is moved to the margin of 12. At x =
// 390 it ends at 126 + 252 = 378, again 12 from the edge.
test.each([
  [20, 390, { left: 12, width: 252 }],
  [390, 390, { left: 126, width: 252 }],
  [80, 170, { left: 12, width: 160 }],
])('the panel above a tab at x = %d stays inside a window of width %d', (center, room, position) => {
  expect(computeQuickJumpHorizontalPosition(center, room)).toEqual(position)
})

test('rows navigate by the same rules as the rest of the app', () => {
  const bot = { pathname: '/tarnbot/[tarnbotId]', params: { tarnbotId: 'mo' } }
  const inProject = { pathname: '/', params: { projectId: 'lamp' } }
  const navigate = (from: string, to: Parameters<typeof navigateQuickJumpHref>[1]) => {
    navigateQuickJumpHref(from, to)
    // Returns the recorded calls and empties the array, so the next check sees only its own.
    return navigations.splice(0)
  }
  expect(navigate('/space', inProject)).toEqual([['dismissTo', inProject]])
  expect(navigate('/', bot)).toEqual([['push', bot]])
  // The same target is pushed from the home page but replaces the page of another tab.
  expect(navigate('/space', bot)).toEqual([['replace', bot]])
  expect(navigate('/computer', '/space')).toEqual([['replace', '/space']])
  expect(navigate('/computer', '/hubs/new')).toEqual([['push', '/hubs/new']])
  // Takes the target from a built row, so that the panel's data and the navigation are tested
  // together. The file extension decides between the file page and the viewer.
  const openLibraryFile = (title: string) => {
    const spaceItems = [{ id: title, title, kind: 'file', sourceType: 'library' }]
    return navigate('/space', buildQuickJumpData('space', { ...INPUT, spaceItems }).items[0]!.href)
  }
  expect(openLibraryFile('tides.csv')).toMatchObject([['push', { pathname: '/file' }]])
  expect(openLibraryFile('dusk.png')).toEqual([['push', '/viewer']])
})
