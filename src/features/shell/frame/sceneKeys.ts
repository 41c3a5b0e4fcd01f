// Which scene an address belongs to, and whether it lies over the frame.
import { isPersistentTabRoute } from '../places/places'

const CHAT_SCENE = '/project/[projectId]/session/[sessionId]'

/** All chats are one scene, so that moving between them keeps the header and the composer in place. */
export function sceneKeyFor(path: string, sessionId?: string): string {
  if (/^\/project\/[^/]+\/session\/[^/]+$/.test(path)) return CHAT_SCENE
  return sessionId ? `${path}?session=${sessionId}` : path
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

export function isModalRoute(path: string): boolean {
  if (isPersistentTabRoute(path)) return false
  return MODAL_PREFIXES.some(prefix => path === prefix || path.startsWith(`${prefix}/`))
}

/** iPhones give such a screen their whole display by themselves; elsewhere nothing may stay beside it. */
export const isFullWindowRoute = (path: string) => path === '/viewer' || path === '/remote-screen'
