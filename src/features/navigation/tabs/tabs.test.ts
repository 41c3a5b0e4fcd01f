import { beforeEach, expect, test, vi } from 'vitest'
import type { SessionSummary } from '@/tarn/adapter/records'

const moves = vi.hoisted(() => [] as string[])
vi.mock('expo-router', () => ({
  router: {
    push: (to: string) => moves.push(`push ${to}`),
    replace: (to: string) => moves.push(`replace ${to}`),
    dismissTo: (to: string) => moves.push(`dismiss to ${to}`),
  },
}))
/** The chats whose pages lie below the one on display. */
let below: string[] = []
vi.mock('expo-router/build/global-state/navigationRef', () => {
  const page = (sessionId: string) => {
    return { name: 'project/[projectId]/session/[sessionId]', params: { projectId: 'p', sessionId } }
  }
  const getRootState = () => ({ routes: [{ state: { routes: [{ name: 'index' }, ...below.map(page)] } }] })
  return { navigationRef: { getRootState } }
})

const { store } = await import('@/platform/store')

beforeEach(() => {
  vi.resetModules()
  moves.length = 0
})

const KEY = 'tarn.mobile.tabs'

test.each([
  [null, ['space', 'computer']],
  ['[]', []],
  ['["computer","computer","space","tasks"]', ['computer', 'space']],
  ['["home","customize","apps",7,null]', ['apps']],
  ['{"0":"apps"}', []],
  ['not JSON', ['space', 'computer']],
])('a phone that kept %s starts with %j', async (kept, tabs) => {
  if (kept === null) store.remove(KEY)
  else store.set(KEY, kept)
  vi.doMock('@/platform/store', () => ({ store }))
  const { currentTabs } = await import('./pinnedTabs')
  expect(currentTabs().tabs).toEqual(tabs)
})

test('a place is pinned at the end, only while there is room, and kept', async () => {
  store.set(KEY, '["space","computer"]')
  vi.doMock('@/platform/store', () => ({ store }))
  const { currentTabs } = await import('./pinnedTabs')
  const first = currentTabs()
  expect([first.pin('tasks'), first.pin('space'), first.full, first.totalSlots]).toEqual([
    false,
    true,
    true,
    4,
  ])
  expect(currentTabs()).toBe(first)
  first.unpin('space')
  expect(currentTabs().pin('images')).toBe(true)
  expect(JSON.parse(store.get(KEY)!)).toEqual(['computer', 'images'])
  first.move('images', 'left')
  first.move('images', 'left')
  expect(currentTabs().tabs).toEqual(['images', 'computer'])
  first.reorder(0, 5)
  first.reorder(0, 1)
  expect(currentTabs().tabs).toEqual(['computer', 'images'])
})

const CHAT = '/project/p/session/c%20d'

test('tabs replace each other over the chat home, and the first one leads back to the chat', async () => {
  const { forgetChat, navigateToTab, rememberChatPath } = await import('./navigateToTab')
  const went = (from: string, tab: Parameters<typeof navigateToTab>[1]) => {
    navigateToTab(from, tab)
    return moves.splice(0)
  }
  expect(went('/', 'home')).toEqual([])
  expect(went('', 'space')).toEqual(['push /space'])
  expect(went('/space', 'space')).toEqual([])
  expect(went('/space', 'computer')).toEqual(['replace /computer'])
  expect(went('/computer', 'home')).toEqual(['dismiss to /'])
  rememberChatPath(CHAT)
  expect(went(CHAT, 'home')).toEqual(['dismiss to /'])
  expect(went(CHAT, 'space')).toEqual(['replace /space'])
  expect(went('/space', 'home')).toEqual([`replace ${CHAT}`])
  below = ['c d', 'another']
  expect(went('/space', 'home')).toEqual([`replace ${CHAT}`])
  below = ['another', 'c d']
  expect(went('/apps', 'home')).toEqual([`dismiss to ${CHAT}`])
  forgetChat('another')
  expect(went('/apps', 'home')).toEqual([`dismiss to ${CHAT}`])
  forgetChat('c d')
  expect(went('/space', 'home')).toEqual(['dismiss to /'])
})

test('a chat that was deleted is told from one that is only too old for the list', async () => {
  const { goneChats } = await import('./goneChats')
  const row = (at: number) => ({ id: `c${at}`, updatedAt: at }) as SessionSummary
  const rows = (from: number, to: number) => Array.from({ length: to - from }, (_, i) => row(to - 1 - i))
  const full = rows(10, 70)
  expect(goneChats(full, [row(70), ...full.slice(0, -1)])).toEqual([])
  // One that waits for the user or is open stands after them, however old.
  expect(goneChats(full, [row(70), ...full.slice(0, -1), row(2)])).toEqual([])
  expect(goneChats(full, [...full.filter(({ id }) => id !== 'c30'), row(9)])).toEqual(['c30'])
  expect(goneChats(rows(0, 5), rows(1, 5))).toEqual(['c0'])
})
