// How chats are opened. From chat to chat the showing screen changes in place, so that the stack stays shallow.
import { type Href, router } from 'expo-router'
import { unwind } from '@/ui/forms/mayDiscard'
import { createListeners } from '@/ui/listeners'
import { dismissSearchKeyboard } from '@/ui/search/dismissSearchKeyboard'

const CHAT_ROUTE = '/project/[projectId]/session/[sessionId]'
const CHAT_PATH = /^\/project\/([^/]+)\/session\/([^/]+)$/

/** Parameters that a chat reads once, when it shows. */
export const ONE_SHOT = {
  createImage: undefined,
  setupAutomation: undefined,
  setupTemplateId: undefined,
  setupPrompt: undefined,
}

export type RouteParams = Readonly<Record<string, string | readonly string[] | undefined>>
export type RouteReference = string | { pathname: string; params?: RouteParams }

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
export function decoded(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

function target(projectId?: string, sessionId?: string, title?: string): ChatTarget | undefined {
  if (!projectId || !sessionId) return undefined
  return { projectId, sessionId, ...(title && { title }) }
}

/** The chat that a destination addresses, if it does. */
export function extractChatTarget(to: RouteReference): ChatTarget | undefined {
  if (typeof to !== 'string') {
    if (to.pathname !== CHAT_ROUTE) return undefined
    const text = (name: string) => {
      const value = to.params && Object.hasOwn(to.params, name) ? to.params[name] : undefined
      const first = Array.isArray(value) ? value[0] : value
      return typeof first === 'string' ? first : undefined
    }
    return target(text('projectId'), text('sessionId'), text('title'))
  }
  const [path = '', query = ''] = to.split('?')
  const [, projectId, sessionId] = CHAT_PATH.exec(path) ?? []
  if (!projectId || !sessionId) return undefined
  const titles = query.split('&').filter(piece => piece.startsWith('title='))
  return target(decoded(projectId), decoded(sessionId), decoded(titles.at(-1)?.slice('title='.length) ?? ''))
}

/** The chat that was last changed in place: its route has no title of its own yet. */
let swapped: ChatTarget | null = null

/** Leaves the memory as it is, so that a rebuilt screen finds the same title. */
export function takeSwappedChatTitle(sessionId: string): { found: boolean; title?: string } {
  return swapped?.sessionId === sessionId ? { found: true, title: swapped.title } : { found: false }
}

export function openConversation(to: RouteReference, currentPath: string): void {
  const next = extractChatTarget(to)
  const current = extractChatTarget(currentPath)
  if (!next || !current) {
    swapped = null
    if (currentPath === '/') router.push(to as Href)
    else router.replace(to as Href)
    return
  }
  const showing = current.projectId === next.projectId && current.sessionId === next.sessionId
  if (showing && !next.title) return
  swapped = next
  router.setParams({ ...ONE_SHOT, title: undefined, ...next })
}

/** A new chat is wished for, also where one is open already. */
export const newChatAgain = createListeners()

/** The chat home, reached by unwinding the stack. */
export function openNewChat(params: RouteParams = {}): void {
  void unwind(() => {
    swapped = null
    router.dismissTo({ pathname: '/', params } as Href)
    newChatAgain.notify()
  })
}

export function openConversationFromPage(to: RouteReference): void {
  void unwind(() => openFromHome(to))
}

/** For who was asked about forms already. */
export function openFromHome(to: RouteReference): void {
  dismissSearchKeyboard()
  swapped = null
  router.dismissTo('/')
  router.push(to as Href)
}
