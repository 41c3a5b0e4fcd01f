// The app's main destinations, and the tab to which a path belongs.
import { getLanguage, type Language, type TextKey, t } from '@/i18n'
import type { IconName } from '@/ui/icons/Icon'
import { shellT } from './appShellTexts'

export type DestinationId =
  'hubs' | 'projects' | 'images' | 'tasks' | 'apps' | 'space' | 'computer' | 'tarnbots' | 'settings'

/** A tab of the tab bar: the chat home, or one of the main destinations ("places"). */
export type TabId = 'home' | DestinationId

export interface Place {
  id: DestinationId
  label: TextKey
  icon: IconName
  route: `/${DestinationId}`
}

export const PLACES: readonly Place[] = [
  { id: 'hubs', label: 'Projects (coordinated)', icon: 'layers', route: '/hubs' },
  { id: 'projects', label: 'Projects', icon: 'folder', route: '/projects' },
  { id: 'images', label: 'Images', icon: 'images', route: '/images' },
  { id: 'tasks', label: 'Tasks', icon: 'tasks', route: '/tasks' },
  { id: 'apps', label: 'Plugins', icon: 'puzzle', route: '/apps' },
  { id: 'space', label: 'Space', icon: 'folders', route: '/space' },
  { id: 'computer', label: 'This computer', icon: 'computer', route: '/computer' },
  { id: 'tarnbots', label: 'Tarnbots', icon: 'bot', route: '/tarnbots' },
  { id: 'settings', label: 'Settings', icon: 'settings', route: '/settings' },
]
export const PLACE_IDS: readonly DestinationId[] = PLACES.map(({ id }) => id)

export function isDestinationId(id: unknown): id is DestinationId {
  return PLACES.some(place => place.id === id)
}

/** Names that the desktop app uses, too. They must be the same in both apps. */
const PLACE_NAMES = {
  en: {
    tarnbots: 'Tarnbot',
    scheduled: 'Scheduled',
    space: 'Space',
    plugins: 'Plugins',
    modelsAndAgents: 'Models & agents',
  },
  zh: {
    tarnbots: 'Tarnbot',
    scheduled: '定时任务',
    space: '资料空间',
    plugins: '插件',
    modelsAndAgents: '模型与智能体',
  },
} as const
type DestinationNameKey = keyof typeof PLACE_NAMES.en

const SHARED_NAME_KEYS: Partial<Record<DestinationId, DestinationNameKey>> = {
  tarnbots: 'tarnbots',
  tasks: 'scheduled',
  space: 'space',
  apps: 'plugins',
}

/** `nameKey` is a key of `PLACE_NAMES`, not the id of a place. To show the name of a place, use `placeLabel`. */
export function placeName(nameKey: DestinationNameKey, language: Language): string {
  return PLACE_NAMES[language][nameKey]
}

/** Like `placeName`, in the language of the app. */
export function sharedName(keySharedWithDesktop: DestinationNameKey): string {
  return placeName(keySharedWithDesktop, getLanguage())
}

export function placeOf(destinationId: string): Place | undefined {
  return PLACES.find(place => place.id === destinationId)
}

export function placeLabel(id: DestinationId): string {
  const shared = SHARED_NAME_KEYS[id]
  if (shared) return sharedName(shared)
  const place = placeOf(id)
  return place ? t(place.label) : id
}

export function tabLabel(tab: TabId): string {
  if (tab === 'home') return shellT('tab.home')
  return tab === 'computer' ? shellT('tab.computer') : placeLabel(tab)
}

export function tabIcon(tab: TabId): IconName {
  return (tab !== 'home' && placeOf(tab)?.icon) || 'chat'
}

export function routeForTab(tab: TabId): string {
  return (tab !== 'home' && placeOf(tab)?.route) || '/'
}

const CHAT_PREFIXES = ['/project/', '/tarnbot/', '/tarnbot-room/', '/hub-chat/']

function withoutTrailingSlash(path: string | null | undefined): string {
  if (!path) return '/'
  return path.length > 1 && path.endsWith('/') ? path.slice(0, -1) : path
}

/** Whether a path is a tab's own screen or a chat, rather than a screen on top of them. */
export function isPersistentTabRoute(address: string | null | undefined): boolean {
  const path = withoutTrailingSlash(address)
  return (
    path === '/' ||
    CHAT_PREFIXES.some(prefix => path.startsWith(prefix)) ||
    PLACES.some(({ route }) => route === path)
  )
}

const TABS_BY_PREFIX: readonly (readonly [prefix: string, tab: TabId])[] = [
  ['/project/', 'home'],
  ['/tarnbot/', 'tarnbots'],
  ['/tarnbot-room/', 'tarnbots'],
  ['/hub-chat/', 'hubs'],
]

/** Returns the tab that is highlighted for a path. */
export function activeTabForPath(address: string | null | undefined): TabId | undefined {
  const path = withoutTrailingSlash(address)
  if (path === '/') return 'home'
  const chat = TABS_BY_PREFIX.find(([prefix]) => path.startsWith(prefix))
  return chat ? chat[1] : PLACES.find(({ route }) => route === path)?.id
}
