// Where scheduled tasks can run, by name.
import { useReading } from '@/features/connection/useReading'
import { useRemote } from '@/features/connection/useRemote'
import type { TaskTarget } from '@/tarn/methods/automations'

const NONE: readonly TaskTarget[] = []

/** Empty until the computer said. */
export const useTaskTargets = (): readonly TaskTarget[] =>
  useRemote('automations.targets').data?.targets ?? NONE

/** For pages that tell whether one rests: the computer doesn't say when that changes. */
export const useTaskTargetsNow = (): readonly TaskTarget[] =>
  useReading('automations.targets', {}).data?.targets ?? NONE
