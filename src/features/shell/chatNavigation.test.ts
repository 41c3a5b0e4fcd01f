/*
 * Checks which addresses count as chats and which router call opens a conversation. The functions
 * under test are real, but they run against a `router` that only records its calls and a
 * navigation state built from `pages`. A test arranges `pages` if it needs more than the home
 * page, opens conversations and then compares the recorded calls. The mocks and `pages` are reset
 * before each test, but the remembered chat title inside the module is not.
 */
import { beforeEach, expect, test, vi } from 'vitest'

/**
 * `vi.mock` is moved above the imports, so the object that its factory returns must be created in
 * `vi.hoisted` to exist by then.
 */
const router = vi.hoisted(() => ({ push: vi.fn(), replace: vi.fn(), setParams: vi.fn(), dismissTo: vi.fn() }))
vi.mock('expo-router', () => ({ router }))
/** The pages in the stack, the current one last. */
let pages: { name: string; params?: Record<string, string> }[] = []
// `pages` is read only when `getRootState` is called, so a test can assign a new array at any time
// before that.
vi.mock('expo-router/build/global-state/navigationRef', () => ({
  navigationRef: { getRootState: () => ({ routes: [{ state: { routes: pages } }] }) },
}))

import {
  chatHref,
  extractChatTarget,
  openConversation,
  openNewChat,
  takeSwappedChatTitle,
} from './chatNavigation'

beforeEach(() => {
  vi.clearAllMocks()
  pages = [{ name: 'index' }]
})

test('opening a chat from another one changes the current screen in place, and its title is remembered', () => {
  openConversation(
    { ...chatHref('p2', 's2'), params: { projectId: 'p2', sessionId: 's2', title: 'New' } },
    '/project/p1/session/s1',
  )
  expect(router.setParams).toHaveBeenCalledWith(
    expect.objectContaining({ projectId: 'p2', sessionId: 's2', title: 'New', setupPrompt: undefined }),
  )
  expect(takeSwappedChatTitle('s2')).toEqual({ found: true, title: 'New' })
  expect(takeSwappedChatTitle('s1')).toEqual({ found: false })
  // Nothing is awaited here, so the next check also relies on the title being cleared
  // synchronously when no input is unsaved.
  openNewChat()
  expect(takeSwappedChatTitle('s2')).toEqual({ found: false })
})

test('opening the current chat does nothing; other pages are pushed from the home page and replace any other page', () => {
  // In order: the same chat without a title returns early, the home page leads to a push, and a
  // page that isn't a chat replaces the current one. The last call replaces too, because an empty
  // project ID makes no chat target.
  openConversation(chatHref('p1', 's1'), '/project/p1/session/s1')
  openConversation(chatHref('p1', 's1'), '/')
  openConversation('/tarnbot/b1', '/project/p1/session/s1')
  openConversation(chatHref('', 's1'), '/project/p1/session/s1')
  expect([router.setParams, router.push, router.replace].map(call => call.mock.calls.length)).toEqual([
    0, 1, 2,
  ])
})

test('a conversation that is already open below another page is not opened a second time', () => {
  // Stack names have no leading slash, unlike route pathnames. The params hold just the session
  // ID, since that is all that is compared for chats.
  const chat = (sessionId: string) => ({ name: chatHref('', '').pathname.slice(1), params: { sessionId } })
  const tarnbot = (tarnbotId: string) => ({ pathname: '/tarnbot/[tarnbotId]', params: { tarnbotId } })
  pages = [
    chat('s1'),
    chat('s2'),
    { name: 'tarnbot/[tarnbotId]', params: { tarnbotId: 'b1' } },
    { name: 'file' },
  ]
  const [s1, s2] = [chatHref('p1', 's1'), chatHref('p1', 's2')]
  // `s1` is in the stack, but going back would stop at the nearer `s2`, so `s1` replaces the file
  // page. `b2` is replaced in for the same reason: the nearest page of its kind shows `b1`.
  for (const route of [s1, s2, tarnbot('b1'), tarnbot('b2')]) openConversation(route, '/file')
  expect(router.dismissTo.mock.calls).toEqual([[s2], [tarnbot('b1')]])
  expect(router.replace.mock.calls).toEqual([[s1], [tarnbot('b2')]])
})

// The query is split before decoding, so `%26` stays inside the title as `&`. Malformed text is
// kept as it is, an empty title is dropped, a trailing slash prevents a match, and the first of
// several values counts. A route object must use the route pattern as its pathname, not a
// filled-in path.
test.each([
  [
    '/project/a%20b/session/s%2F1?title=One%2B%26&x=1',
    { projectId: 'a b', sessionId: 's/1', title: 'One+&' },
  ],
  ['/project/%E0%A4%A/session/s1?title=', { projectId: '%E0%A4%A', sessionId: 's1' }],
  ['/project/p1/session/s1/', undefined],
  [
    {
      pathname: '/project/[projectId]/session/[sessionId]',
      params: { projectId: 'p', sessionId: ['s1', 's2'] },
    },
    { projectId: 'p', sessionId: 's1' },
  ],
  [{ pathname: '/project/p/session/s' }, undefined],
])('%j refers to the chat %j', (to, expected) => {
  expect(extractChatTarget(to)).toEqual(expected)
})
