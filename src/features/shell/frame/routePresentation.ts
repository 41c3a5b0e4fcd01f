// How a page is presented: its scene, and whether it covers the frame or needs the whole window. A scene is a page, or
// a group of pages that share one header and composer, such as all chats.
import { isPersistentTabRoute } from '../places/navigationDestinations'

const CHAT_SCENE = '/project/[projectId]/session/[sessionId]'

/** All chats share one scene, so that the header and the composer stay in place when the user switches chats. */
export function sceneKeyFor(pagePath: string, sessionId?: string): string {
  if (/^\/project\/[^/]+\/session\/[^/]+$/.test(pagePath)) return CHAT_SCENE
  return sessionId ? `${pagePath}?session=${sessionId}` : pagePath
}

const MODAL_PREFIXES = [
  '/projects',
  '/settings',
  '/automations',
  '/tasks',
  '/apps',
  '/tarnbot-profile',
  '/models',
  '/changes',
  '/file',
  '/files',
  '/viewer',
  '/diff',
  '/tarnbot-new',
  '/tarnbot-room-new',
  '/tarnbots',
  '/document',
  '/space',
  '/computer',
  '/more',
  '/customize',
  '/remote-screen',
  '/images',
]

/** Whether a page covers the header and tab bar of the frame. Chats and the first pages of the tabs don't. */
export function isModalRoute(path: string): boolean {
  if (isPersistentTabRoute(path)) return false
  return MODAL_PREFIXES.some(prefix => path === prefix || path.startsWith(`${prefix}/`))
}

/** Whether a screen needs the full window. Except on iOS, the pinned drawer has to be hidden for such a screen. */
export const isFullWindowRoute = (path: string) => path === '/viewer' || path === '/remote-screen'
