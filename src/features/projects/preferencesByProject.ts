// Project preferences of this phone: which projects are pinned, and when each one may notify the user. They apply to
// all computers that the phone is paired with.
import { useMemo } from 'react'
import { storedPreference, usePreference } from '@/platform/storedPreference'
import type { SessionSummary } from '@/tarn/adapter/workspaceCatalog'
import { createValueReader, entries, id, list, oneOf } from '@/tarn/shapes/shapes'

/** "needs-you" notifies only about chats that wait for the user. */
export type ProjectNotificationMode = 'all' | 'needs-you' | 'muted'

export interface ProjectPrefs {
  /** The project that was pinned last comes first. */
  readonly pinnedIds: readonly string[]
  /** By project id. Projects without an entry use "all". */
  readonly notifications: Readonly<Record<string, ProjectNotificationMode>>
}

const pinnedPreference = storedPreference<ProjectPrefs['pinnedIds']>(
  'tarn.projects.pinned.v1',
  createValueReader(list(id)),
  [],
)
const notificationsPreference = storedPreference<ProjectPrefs['notifications']>(
  'tarn.projects.notifications.v1',
  createValueReader(entries(oneOf('all', 'needs-you', 'muted'))),
  {},
)

export function isProjectPinned(projectId: string): boolean {
  return pinnedPreference.get().includes(projectId)
}

export function setProjectPinned(projectId: string, shouldPin: boolean): void {
  const pinnedIds = pinnedPreference.readLatest()
  if (!projectId || pinnedIds.includes(projectId) === shouldPin) return
  const others = pinnedIds.filter(otherId => otherId !== projectId)
  pinnedPreference.set(shouldPin ? [projectId, ...others] : others)
}

/** Pins or unpins the project. Returns whether it is pinned now. */
export function toggleProjectPinned(projectId: string): boolean {
  setProjectPinned(projectId, !isProjectPinned(projectId))
  return isProjectPinned(projectId)
}

/** Whether the user has muted the chat's project, or the hub whose worker uses the chat. */
export function isChatMuted(
  mutedIds: ReadonlySet<string>,
  { projectId, hubId }: Pick<SessionSummary, 'projectId' | 'hubId'>,
): boolean {
  return mutedIds.has(projectId) || (hubId !== undefined && mutedIds.has(hubId))
}

export function getProjectNotificationMode(projectId: string): ProjectNotificationMode {
  return notificationModeIn(notificationsPreference.get(), projectId)
}

function notificationModeIn(
  modes: ProjectPrefs['notifications'],
  projectId: string,
): ProjectNotificationMode {
  return (Object.hasOwn(modes, projectId) && modes[projectId]) || 'all'
}

export function setProjectNotificationMode(projectId: string, mode: ProjectNotificationMode): void {
  if (projectId) notificationsPreference.set({ ...notificationsPreference.readLatest(), [projectId]: mode })
}

export function shouldNotifyForProjectMode(
  mode: ProjectNotificationMode,
  event: 'waiting' | 'finished',
): boolean {
  return mode === 'all' || (mode === 'needs-you' && event === 'waiting')
}

/** `waiting`: the project needs the user. `active`: agents are working in the project. */
export function shouldShowProjectUnreadBadge(
  mode: ProjectNotificationMode,
  waiting: boolean,
  active: boolean,
): boolean {
  return (waiting && mode !== 'muted') || (active && mode === 'all')
}

export function useProjectPrefs(): ProjectPrefs {
  const [pinnedIds] = usePreference(pinnedPreference)
  const [modes] = usePreference(notificationsPreference)
  return { pinnedIds, notifications: modes }
}

export function usePinnedProjectIds() {
  const { pinnedIds } = useProjectPrefs()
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
    const mutedIds: ReadonlySet<string> = new Set(
      Object.keys(modes).filter(projectId => modes[projectId] === 'muted'),
    )
    return {
      modes,
      mutedIds,
      modeOf: (projectId: string) => notificationModeIn(modes, projectId),
      setMode: setProjectNotificationMode,
      isMuted: (projectId: string) => mutedIds.has(projectId),
    }
  }, [modes])
}
