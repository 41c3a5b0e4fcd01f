// Opens chats. When the user switches from one chat to another, the current screen changes in place, so that the
// navigation stack stays short.
import { type Href, router } from 'expo-router'
import { navigationRef } from 'expo-router/build/global-state/navigationRef'
import { confirmDiscardThen, hasUnsavedInput } from '@/ui/forms/confirmDiscard'
import { createListeners } from '@/ui/listeners'
import { dismissSearchKeyboard } from '@/ui/search/dismissSearchKeyboard'

const CHAT_ROUTE = '/project/[projectId]/session/[sessionId]'
const CHAT_PATH = /^\/project\/([^/]+)\/session\/([^/]+)$/

/** Pass these to the router to remove the parameters that a chat reads only once, when it opens. */
export const EMPTY_ONE_TIME_CHAT_PARAMS = {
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

/** Decodes a part of a URL. Returns malformed text unchanged. */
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

/** Returns the chat to which a route or path refers, or undefined for other pages. */
export function extractChatTarget(route: RouteOrPath): ChatTarget | undefined {
  if (typeof route !== 'string') {
    if (route.pathname !== CHAT_ROUTE) return undefined
    const readParam = (name: string) => {
      const value = route.params && Object.hasOwn(route.params, name) ? route.params[name] : undefined
      const first = Array.isArray(value) ? value[0] : value
      return typeof first === 'string' ? first : undefined
    }
    return createChatTarget(readParam('projectId'), readParam('sessionId'), readParam('title'))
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

/** The chat to which the user last switched without leaving the chat screen. Its route doesn't have a title yet. */
let lastSwappedChat: ChatTarget | null = null

/**
 * Returns the title of the given chat if it is `lastSwappedChat`. The title isn't cleared, so that a remounted screen
 * finds it again.
 */
export function takeSwappedChatTitle(sessionId: string): { found: boolean; title?: string } {
  return lastSwappedChat?.sessionId === sessionId
    ? { found: true, title: lastSwappedChat.title }
    : { found: false }
}

/**
 * Whether `router.dismissTo` would go back to this conversation. It always stops at the nearest page of the same kind in
 * the stack, even if that page shows another conversation.
 */
export function isNearestConversationBelow(route: RouteOrPath): boolean {
  const chat = extractChatTarget(route)
  const target = chat ? { pathname: CHAT_ROUTE, params: { sessionId: chat.sessionId } } : route
  if (typeof target === 'string') return false
  const [workspace] = navigationRef.getRootState().routes
  const pages = (workspace?.state?.routes ?? []) as readonly { name: string; params?: RouteParams }[]
  const nearest = pages.findLast(({ name }) => `/${name}` === target.pathname)
  return (
    nearest !== undefined &&
    Object.entries(target.params ?? {}).every(([name, value]) => nearest.params?.[name] === value)
  )
}

/**
 * Switches to a conversation. Returns to it if it is already open below the current page. Otherwise, the current page is
 * replaced, unless it is the home page. Between two chats, only the parameters of the screen change.
 */
export function openConversation(route: RouteOrPath, currentPath: string): void {
  const next = extractChatTarget(route)
  const current = extractChatTarget(currentPath)
  if (!next || !current) {
    lastSwappedChat = null
    if (currentPath === '/') router.push(route as Href)
    // Going back would close a form with unsaved input.
    else if (!hasUnsavedInput() && isNearestConversationBelow(route)) router.dismissTo(route as Href)
    else router.replace(route as Href)
    return
  }
  const isAlreadyOpen = current.projectId === next.projectId && current.sessionId === next.sessionId
  if (isAlreadyOpen && !next.title) return
  lastSwappedChat = next
  router.setParams({ ...EMPTY_ONE_TIME_CHAT_PARAMS, title: undefined, ...next })
}

/** Notifies the new-chat screen that the user asked for a new chat, even if that screen is already open. */
export const newChatRequestedListeners = createListeners()

/** Closes all pages above the chat home and starts a new chat there. Asks first if unsaved input would be lost. */
export function openNewChat(params: RouteParams = {}): void {
  void confirmDiscardThen(() => {
    lastSwappedChat = null
    router.dismissTo({ pathname: '/', params } as Href)
    newChatRequestedListeners.notify()
  })
}

/** Opens a conversation directly above the home page. Asks first if unsaved input would be lost. */
export function openConversationFromPage(conversationRoute: RouteOrPath): void {
  void confirmDiscardThen(() => returnToHomeAndOpen(conversationRoute))
}

/**
 * Opens a page directly above the home page. Doesn't ask about unsaved input, because the callers have already done so.
 */
export function returnToHomeAndOpen(destination: RouteOrPath): void {
  dismissSearchKeyboard()
  lastSwappedChat = null
  router.dismissTo('/')
  router.push(destination as Href)
}
