// What can be mentioned in a message: connected apps, skills and Tarnbots. The list of a project is kept for the
// app's whole run, so that it is there at once, and asked for again at most once a minute.
import { useEffect, useMemo, useSyncExternalStore } from 'react'
import type { MentionCandidate } from '@/features/composer/mentions/mentions'
import { useConnection } from '@/features/connection/useConnection'
import { useInWorkspace } from '@/features/sessions/useWorkspace'
import { getLanguage } from '@/i18n'
import type { Project, Tarnbot } from '@/tarn/adapter/records'
import { chatApp, type Mentionable } from '@/tarn/appChatReference'
import { createListeners } from '@/ui/listeners'
import { projectIdOf } from './chatPlaces'

/** Opening a chat has other things to do first. */
const ASK_AFTER_MS = 900
const ASK_AGAIN_AFTER_MS = 60_000
const SOURCES = ['apps', 'connectors', 'skills'] as const

interface ListedApp extends Partial<Mentionable> {
  id: string
  kind: string
  name: string
  description?: string
  category?: string
  skillName?: string
}

/**
 * One shared array, because `useSyncExternalStore` compares snapshots by identity: a new empty
 * array on each read would make it render again and again.
 */
const NONE: readonly ListedApp[] = []
const listed = new Map<string, readonly ListedApp[]>()
const askedAt = new Map<string, number>()
const listeners = createListeners()

/**
 * Returns what is already listed at once, then asks for the lists in the background; `listeners`
 * makes each mounted user of the hook read again when a new list is stored.
 */
export function useMentionCandidates(project: Project): readonly MentionCandidate[] {
  const { connected, pairing, command, computer } = useConnection()
  const tarnbots = useInWorkspace(workspace => workspace.tarnbots)
  const projectId = projectIdOf(project)
  // Lists are kept per computer and project, so switching either never shows the other's apps.
  const key = `${computer?.id ?? ''}:${projectId ?? ''}`
  const read = () => listed.get(key) ?? NONE
  const apps = useSyncExternalStore(listeners.subscribe, read, read)

  useEffect(() => {
    // A key never asked for counts as asked at 0 and is due. One asked for 20,000 ms ago is
    // skipped, one from 70,000 ms ago is not.
    if (!connected || !pairing || Date.now() - (askedAt.get(key) ?? 0) < ASK_AGAIN_AFTER_MS) return
    const timer = setTimeout(async () => {
      // Noted when the timer fires, not when it is set: a chat left within the 900 ms does not use
      // up the minute.
      askedAt.set(key, Date.now())
      const ask = async (source: string) =>
        itemsOf(await (command as LooseCommand)('apps.list', { source, ...(projectId && { projectId }) }))
      // A source that fails counts as empty, so the others still get through. Results keep the
      // order of `SOURCES`, which decides whose entry wins when an id comes twice.
      const found = await Promise.all(SOURCES.map(source => ask(source).catch(() => NONE)))
      const merged = firstOfEach(found.flat())
      // An empty or unchanged result keeps the array that is there, and with it the memoized
      // candidates.
      if (merged.length === 0 || isSameList(merged, listed.get(key) ?? NONE)) return
      listed.set(key, merged)
      listeners.notify()
    }, ASK_AFTER_MS)
    // Cancels only the wait. Requests already sent still finish and are stored under the key they
    // were sent for.
    return () => clearTimeout(timer)
  }, [connected, pairing, command, key, projectId])

  return useMemo(() => [...apps.flatMap(candidateOf), ...tarnbots.map(tarnbotCandidate)], [apps, tarnbots])
}

/** The apps area adds its requests to the vocabulary when it is built; until then the phone answers "unknown". */
type LooseCommand = (name: string, params: Readonly<Record<string, unknown>>) => Promise<unknown>

/**
 * The reply is untyped, so anything without an `items` array yields an empty list, and items
 * lacking a string id, kind or name are dropped.
 */
function itemsOf(reply: unknown): readonly ListedApp[] {
  const items = reply && typeof reply === 'object' && 'items' in reply ? reply.items : null
  return Array.isArray(items) ? items.filter(isListedApp) : NONE
}

function isListedApp(item: unknown): item is ListedApp {
  if (!item || typeof item !== 'object') return false
  const { id, kind, name } = item as Partial<ListedApp>
  return typeof id === 'string' && typeof kind === 'string' && typeof name === 'string'
}

/**
 * Ids a, b, a become a, b, with the first a kept.
 */
const firstOfEach = (apps: readonly ListedApp[]): ListedApp[] =>
  apps.filter((app, index) => apps.findIndex(({ id }) => id === app.id) === index)

/**
 * Order counts: the same apps in another order are a different list.
 */
const isSameList = (one: readonly ListedApp[], other: readonly ListedApp[]) =>
  one.length === other.length &&
  one.every(
    (app, i) => app.id === other[i]?.id && app.state === other[i]?.state && app.name === other[i]?.name,
  )

/**
 * Gives an array of one or none, so that `flatMap` can leave an app out.
 */
function candidateOf(app: ListedApp): MentionCandidate[] {
  const { name, state = '', serverName, ref } = app
  const isSkill = app.kind === 'skill'
  // Skills need no connection. An app without a state counts as not connected.
  if (!isSkill && state !== 'connected') return []
  const mentionable = ref && chatApp({ name, state, serverName, ref })
  return [
    {
      id: `${app.kind}:${app.id}`,
      category: isSkill ? 'skill' : 'app',
      label: app.name,
      subtitle: app.description ?? '',
      icon: isSkill ? 'sparkle' : 'plug',
      connected: state === 'connected',
      keywords: [app.id, app.kind, app.category ?? ''],
      ...(mentionable && { appMention: mentionable.mention }),
      ...(app.skillName && { value: app.skillName }),
    },
  ]
}

/**
 * The prefix matches the kind prefix of app ids, as both end up in one list.
 */
const tarnbotCandidate = ({ id, name }: Tarnbot): MentionCandidate => ({
  id: `bot:${id}`,
  category: 'bot',
  label: name,
  subtitle: getLanguage() === 'zh' ? 'Tarnbot 助手' : 'Tarnbot',
  icon: 'sparkle',
  value: id,
})
