// How chats are opened. From chat to chat the showing screen changes in place, so that the stack stays shallow.
import { type Href, router } from 'expo-router'
import { confirmDiscardThen } from '@/ui/forms/confirmDiscard'
import { createListeners } from '@/ui/listeners'
import { dismissSearchKeyboard } from '@/ui/search/dismissSearchKeyboard'

const CHAT_ROUTE = '/project/[projectId]/session/[sessionId]'
const CHAT_PATH = /^\/project\/([^/]+)\/session\/([^/]+)$/

/** Parameters that a chat reads once, when it shows. */
export const CLEARED_ONE_TIME_CHAT_PARAMS = {
  createImage: undefined,
  setupAutomation: undefined,
  setupTemplateId: undefined,
  setupPrompt: undefined,
}

export type RouteParams = Readonly<Record<string, string | readonly string[] | undefined>>
export type RouteOrPath = string | { pathname: string; params?: RouteParams }

export interface ChatTarget {
  projectId: string
  sessionId: string
  title?: string
}

export function chatHref(projectId: string, sessionId: string) {
  return { pathname: CHAT_ROUTE, params: { projectId, sessionId } } as const
}

export function isChatSessionPath(path: string): boolean {
  return CHAT_PATH.test(path)
}

/** A part of an address; one that nobody can have written stays as it is. */
export function decodeUriComponentSafely(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

function createChatTarget(projectId?: string, sessionId?: string, title?: string): ChatTarget | undefined {
  if (!projectId || !sessionId) return undefined
  return { projectId, sessionId, ...(title && { title }) }
}

/** The chat that a destination addresses, if it does. */
export function extractChatTarget(route: RouteOrPath): ChatTarget | undefined {
  if (typeof route !== 'string') {
    if (route.pathname !== CHAT_ROUTE) return undefined
    const text = (name: string) => {
      const value = route.params && Object.hasOwn(route.params, name) ? route.params[name] : undefined
      const first = Array.isArray(value) ? value[0] : value
      return typeof first === 'string' ? first : undefined
    }
    return createChatTarget(text('projectId'), text('sessionId'), text('title'))
  }
  const [path = '', query = ''] = route.split('?')
  const [, projectId, sessionId] = CHAT_PATH.exec(path) ?? []
  if (!projectId || !sessionId) return undefined
  const titles = query.split('&').filter(piece => piece.startsWith('title='))
  return createChatTarget(
    decodeUriComponentSafely(projectId),
    decodeUriComponentSafely(sessionId),
    decodeUriComponentSafely(titles.at(-1)?.slice('title='.length) ?? ''),
  )
}

/** The chat that was last changed in place: its route has no title of its own yet. */
let lastSwappedChat: ChatTarget | null = null

/** Leaves the memory as it is, so that a rebuilt screen finds the same title. */
export function takeSwappedChatTitle(sessionId: string): { found: boolean; title?: string } {
  return lastSwappedChat?.sessionId === sessionId
    ? { found: true, title: lastSwappedChat.title }
    : { found: false }
}

export function openConversation(route: RouteOrPath, currentPath: string): void {
  const next = extractChatTarget(route)
  const current = extractChatTarget(currentPath)
  if (!next || !current) {
    lastSwappedChat = null
    if (currentPath === '/') router.push(route as Href)
    else router.replace(route as Href)
    return
  }
  const isShowing = current.projectId === next.projectId && current.sessionId === next.sessionId
  if (isShowing && !next.title) return
  lastSwappedChat = next
  router.setParams({ ...CLEARED_ONE_TIME_CHAT_PARAMS, title: undefined, ...next })
}

/** A new chat is wished for, also where one is open already. */
export const newChatRequestEvents = createListeners()

/** The chat home, reached by unwinding the stack. */
export function openNewChat(params: RouteParams = {}): void {
  void confirmDiscardThen(() => {
    lastSwappedChat = null
    router.dismissTo({ pathname: '/', params } as Href)
    newChatRequestEvents.notify()
  })
}

export function openConversationFromPage(route: RouteOrPath): void {
  void confirmDiscardThen(() => openRouteAboveHome(route))
}

/** For who was asked about forms already. */
export function openRouteAboveHome(destination: RouteOrPath): void {
  dismissSearchKeyboard()
  lastSwappedChat = null
  router.dismissTo('/')
  router.push(destination as Href)
}
