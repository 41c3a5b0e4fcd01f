// Where scheduled tasks can run, by name.
import { usePolledQuery } from '@/features/connection/usePolledQuery'
import { useRemote } from '@/features/connection/useRemote'
import { useT } from '@/i18n'
import type { TaskTarget } from '@/tarn/methods/automations'

const NONE: readonly TaskTarget[] = []

/** Empty until the computer said, or for the reason that is told besides. */
export function useTaskTargets(): { targets: readonly TaskTarget[]; noTargetsReason: string | null } {
  const t = useT()
  const { data, error } = useRemote('automations.targets')
  const { targets } = data ?? { targets: NONE }
  const isNone = data !== null && !targets.some(({ offered }) => offered)
  return {
    targets,
    noTargetsReason: isNone
      ? t('Tasks run in a project or with a Tarnbot. Open a project on your computer, or create a Tarnbot.')
      : error,
  }
}

/** For pages that tell whether one rests: the computer doesn't say when that changes. */
export const usePolledTaskTargets = (): readonly TaskTarget[] =>
  usePolledQuery('automations.targets', {}).data?.targets ?? NONE
