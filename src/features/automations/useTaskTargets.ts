// Where scheduled tasks can run, by name.
import { useRemote } from '@/features/connection/useRemote'
import type { TaskTarget } from '@/tarn/methods/automations'

const NONE: readonly TaskTarget[] = []

/** Empty until the computer said. */
export const useTaskTargets = (): readonly TaskTarget[] =>
  useRemote('automations.targets').data?.targets ?? NONE
