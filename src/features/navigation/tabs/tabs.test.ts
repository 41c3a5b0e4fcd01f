/*
 * Checks which pinned tabs are restored from storage and changed by the user, and which router
 * call each switch between tabs makes. The router is replaced by one that writes its calls as text
 * into a shared array, and the navigation state is built from a list of chat ids that a test can
 * change. Modules are reset before each test and imported inside it, so storage must be filled
 * before the import.
 */
import { beforeEach, expect, test, vi } from 'vitest'

const navigations = vi.hoisted(() => [] as string[])
vi.mock('expo-router', () => ({
  router: {
    push: (to: string) => navigations.push(`push ${to}`),
    replace: (to: string) => navigations.push(`replace ${to}`),
    dismissTo: (to: string) => navigations.push(`dismiss to ${to}`),
  },
}))
/** Ids of the chats whose pages are below the current one in the stack. */
let chatsBelow: string[] = []
vi.mock('expo-router/build/global-state/navigationRef', () => {
  const page = (sessionId: string) => {
    return { name: 'project/[projectId]/session/[sessionId]', params: { projectId: 'p', sessionId } }
  }
  // The stack is built on each call, so a test can assign chatsBelow between two navigations.
  const getRootState = () => ({
    routes: [{ state: { routes: [{ name: 'index' }, ...chatsBelow.map(page)] } }],
  })
  return { navigationRef: { getRootState } }
})

/**
 * Imported once, so that the test and the freshly loaded modules can share one store object
 * through vi.doMock.
 */
const { appKeyValueStore } = await import('@/platform/store')

beforeEach(() => {
  vi.resetModules()
  // The array is emptied instead of replaced because the mocked router holds on to this one.
  navigations.length = 0
})

const KEY = 'tarn.mobile.tabs'

// Missing or unreadable storage gives the default tabs, but a stored empty list stays empty.
// Duplicates and entries that cannot be pinned are dropped, and JSON that is not an array gives no
// tabs.
test.each([
  [null, ['space', 'computer']],
  ['[]', []],
  ['["computer","computer","space","tasks"]', ['computer', 'space']],
  ['["home","customize","apps",7,null]', ['apps']],
  ['{"0":"apps"}', []],
  ['not JSON', ['space', 'computer']],
])('with %s in storage, the pinned tabs are %j', async (stored, tabs) => {
  if (stored === null) appKeyValueStore.remove(KEY)
  else appKeyValueStore.set(KEY, stored)
  // Unlike vi.mock, vi.doMock is not moved to the top, so it has to run before the import below.
  vi.doMock('@/platform/store', () => ({ appKeyValueStore }))
  const { getPinnedTabs } = await import('./pinnedTabs')
  expect(getPinnedTabs().tabs).toEqual(tabs)
})

test('a place is pinned at the end if there is a free slot, and the list is stored', async () => {
  appKeyValueStore.set(KEY, '["space","computer"]')
  vi.doMock('@/platform/store', () => ({ appKeyValueStore }))
  const { getPinnedTabs } = await import('./pinnedTabs')
  const first = getPinnedTabs()
  expect([first.pin('tasks'), first.pin('space'), first.full, first.totalSlots]).toEqual([
    false,
    true,
    true,
    4,
  ])
  expect(getPinnedTabs()).toBe(first)
  first.unpin('space')
  expect(getPinnedTabs().pin('images')).toBe(true)
  expect(JSON.parse(appKeyValueStore.get(KEY)!)).toEqual(['computer', 'images'])
  // The object fetched before images was pinned still changes the current list. The second move
  // finds images already first and does nothing.
  first.move('images', 'left')
  first.move('images', 'left')
  expect(getPinnedTabs().tabs).toEqual(['images', 'computer'])
  // Position 5 does not exist, so this call changes nothing. If it moved the tab to the end, the
  // next call would swap the two back.
  first.reorder(0, 5)
  first.reorder(0, 1)
  expect(getPinnedTabs().tabs).toEqual(['computer', 'images'])
})

const CHAT = '/project/p/session/c%20d'

test('tabs replace each other in the stack, and the chat tab leads back to the open chat', async () => {
  const { clearRememberedChatPath, navigateToTab, rememberChatPath } = await import('./navigateToTab')
  const navigate = (from: string, tab: Parameters<typeof navigateToTab>[1]) => {
    // Taking all entries out of the array leaves it empty, so each expectation sees only its own
    // navigation.
    navigateToTab(from, tab)
    return navigations.splice(0)
  }
  expect(navigate('/', 'home')).toEqual([])
  expect(navigate('', 'space')).toEqual(['push /space'])
  expect(navigate('/space', 'space')).toEqual([])
  expect(navigate('/space', 'computer')).toEqual(['replace /computer'])
  expect(navigate('/projects/lamp', 'projects')).toEqual(['dismiss to /projects'])
  expect(navigate('/computer', 'home')).toEqual(['dismiss to /'])
  rememberChatPath(CHAT)
  expect(navigate(CHAT, 'home')).toEqual(['dismiss to /'])
  expect(navigate(CHAT, 'space')).toEqual(['replace /space'])
  expect(navigate('/space', 'home')).toEqual([`replace ${CHAT}`])
  // The last entry is the page directly below. Here that is another chat, so the remembered one
  // replaces the current page; once it is directly below, the stack is dismissed to it.
  chatsBelow = ['c d', 'another']
  expect(navigate('/space', 'home')).toEqual([`replace ${CHAT}`])
  chatsBelow = ['another', 'c d']
  expect(navigate('/apps', 'home')).toEqual([`dismiss to ${CHAT}`])
  clearRememberedChatPath('another')
  expect(navigate('/apps', 'home')).toEqual([`dismiss to ${CHAT}`])
  // The id is given decoded, as in the route params, while the remembered path contains c%20d.
  clearRememberedChatPath('c d')
  expect(navigate('/space', 'home')).toEqual(['dismiss to /'])
})
