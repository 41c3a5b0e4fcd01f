// What this phone keeps of projects: which are pinned, and how much each may ask for attention. One set serves every
// computer that the phone is paired with.
import { useMemo, useSyncExternalStore } from 'react'
import { store } from '@/platform/store'
import { entries, id, list, oneOf, readJson, type Shape } from '@/tarn/shapes/shapes'
import { createListeners } from '@/ui/listeners'

/** "needs-you" is told only of what can't go on without the user. */
export type ProjectNotificationMode = 'all' | 'needs-you' | 'muted'

export interface ProjectPrefs {
  /** The one that was pinned last comes first. */
  readonly pinnedIds: readonly string[]
  /** By project id; without an entry it is "all". */
  readonly notifications: Readonly<Record<string, ProjectNotificationMode>>
}

/**
 * The two keys are read and checked separately, so unreadable pins don't cost the user the
 * notification modes, or the reverse.
 */
const PINNED_KEY = 'tarn.projects.pinned.v1'
const NOTIFICATIONS_KEY = 'tarn.projects.notifications.v1'

const listeners = createListeners()
/**
 * Null until the first read. From then on it is the copy that all functions here use, and the
 * store is not read again.
 */
let kept: ProjectPrefs | null = null

/**
 * Returns the same object until `change` replaces it. `useSyncExternalStore` compares snapshots by
 * identity, so building a new object on each call would make it render again and again.
 */
function read(): ProjectPrefs {
  kept ??= {
    pinnedIds: stored(PINNED_KEY, list(id)) ?? [],
    notifications: stored(NOTIFICATIONS_KEY, entries(oneOf('all', 'needs-you', 'muted'))) ?? {},
  }
  return kept
}

/**
 * Anything thrown while reading or checking becomes null, which `read` replaces with an empty
 * default.
 */
function stored<Value>(key: string, shape: Shape<Value>): Value | null {
  try {
    return readJson(shape, store.get(key), key)
  } catch {
    return null
  }
}

/**
 * Keeps the fields that aren't in `changes` and writes both keys each time. `kept` is replaced
 * before the listeners are told, because they call `read` to get the new snapshot. They are told
 * even if writing failed.
 */
function change(changes: Partial<ProjectPrefs>): void {
  const next = { ...read(), ...changes }
  kept = next
  try {
    store.set(PINNED_KEY, JSON.stringify(next.pinnedIds))
    store.set(NOTIFICATIONS_KEY, JSON.stringify(next.notifications))
  } catch {
    // The choice then holds until the app ends.
  }
  listeners.notify()
}

export function isProjectPinned(projectId: string): boolean {
  return read().pinnedIds.includes(projectId)
}

export function setProjectPinned(projectId: string, pinned: boolean): void {
  // A project that is already pinned keeps its place. With "b" and "a" pinned in this order,
  // pinning "a" again does nothing, while pinning "c" gives "c", "b", "a".
  if (!projectId || isProjectPinned(projectId) === pinned) return
  const others = read().pinnedIds.filter(one => one !== projectId)
  change({ pinnedIds: pinned ? [projectId, ...others] : others })
}

/** Whether it is pinned now. */
export function toggleProjectPinned(projectId: string): boolean {
  setProjectPinned(projectId, !isProjectPinned(projectId))
  // Asked again instead of negating the old value, because an empty id is ignored and stays
  // unpinned.
  return isProjectPinned(projectId)
}

export function getProjectNotificationMode(projectId: string): ProjectNotificationMode {
  return modeIn(read().notifications, projectId)
}

/**
 * The own-property check keeps ids such as "constructor" from finding something that objects
 * inherit.
 */
function modeIn(modes: ProjectPrefs['notifications'], projectId: string): ProjectNotificationMode {
  return (Object.hasOwn(modes, projectId) && modes[projectId]) || 'all'
}

export function setProjectNotificationMode(projectId: string, mode: ProjectNotificationMode): void {
  // Copies the modes instead of changing them in place, so hooks that depend on their identity
  // notice the change.
  if (projectId) change({ notifications: { ...read().notifications, [projectId]: mode } })
}

export function shouldNotifyForProjectMode(
  mode: ProjectNotificationMode,
  event: 'waiting' | 'finished',
): boolean {
  return mode === 'all' || (mode === 'needs-you' && event === 'waiting')
}

/**
 * "needs-you" shows a badge for a waiting project but not for one that is merely active. "muted"
 * shows neither.
 */
export function shouldShowProjectUnreadBadge(
  mode: ProjectNotificationMode,
  waiting: boolean,
  active: boolean,
): boolean {
  return (waiting && mode !== 'muted') || (active && mode === 'all')
}

export function useProjectPrefs(): ProjectPrefs {
  return useSyncExternalStore(listeners.subscribe, read, read)
}

export function usePinnedProjectIds() {
  const { pinnedIds } = useProjectPrefs()
  // Changing a notification mode makes a new `ProjectPrefs` but keeps the same `pinnedIds` array,
  // so this set isn't rebuilt.
  return useMemo(() => {
    const ids: ReadonlySet<string> = new Set(pinnedIds)
    return {
      pinnedIds: ids,
      isPinned: (projectId: string) => ids.has(projectId),
      setPinned: setProjectPinned,
      togglePinned: toggleProjectPinned,
    }
  }, [pinnedIds])
}

export function useProjectNotificationPrefs() {
  const { notifications: modes } = useProjectPrefs()
  return useMemo(() => {
    // Projects without an entry count as "all", so looking at the stored entries is enough.
    const mutedIds: ReadonlySet<string> = new Set(
      Object.keys(modes).filter(projectId => modes[projectId] === 'muted'),
    )
    return {
      modes,
      mutedIds,
      modeOf: (projectId: string) => modeIn(modes, projectId),
      setMode: setProjectNotificationMode,
      isMuted: (projectId: string) => mutedIds.has(projectId),
    }
  }, [modes])
}
