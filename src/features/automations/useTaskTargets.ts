// The projects, Tarnbots and hubs to which scheduled tasks belong. The user can create new tasks only in those with
// `canAddTasks`.
import { usePolledQuery } from '@/features/connection/usePolledQuery'
import { useRemote } from '@/features/connection/useRemote'
import { useT } from '@/i18n'
import type { TaskTarget } from '@/tarn/methods/automationMethods'

const NONE: readonly TaskTarget[] = []

/** `targets` is empty until the computer has responded. `noTargetsReason` says why no task can be created. */
export function useTaskTargets(): { targets: readonly TaskTarget[]; noTargetsReason: string | null } {
  const t = useT()
  const { data, error } = useRemote('automations.targets')
  const { targets } = data ?? { targets: NONE }
  const isNone = data !== null && !targets.some(({ canAddTasks }) => canAddTasks)
  return {
    targets,
    noTargetsReason: isNone
      ? t('Tasks run in a project or with a Tarnbot. Open a project on your computer, or create a Tarnbot.')
      : error,
  }
}

/** Polled, because the computer doesn't report when a Tarnbot is paused or archived. */
export const usePolledTaskTargets = (): readonly TaskTarget[] =>
  usePolledQuery('automations.targets', {}).data?.targets ?? NONE
