// Scheduled tasks that agents' own command-line tools keep on the computer, and how they become Tarn's.
import { failAfterReading } from '@/features/connection/reportRefusal'
import { useConnection } from '@/features/connection/useConnection'
import { useRemote } from '@/features/connection/useRemote'
import { useInWorkspace } from '@/features/sessions/useWorkspace'
import { useT } from '@/i18n'
import type { ExternalCliTask, TaskTarget } from '@/tarn/methods/automations'
import { tell } from '@/ui/dialogs/dialogQueue'
import { haptics } from '@/ui/haptics'
import { useOneAtATime } from '@/ui/useOneAtATime'

const NONE: readonly ExternalCliTask[] = []

export interface ExternalTasks {
  found: readonly ExternalCliTask[]
  importing: boolean
  /** Keeps what is known when it fails. */
  discover: () => Promise<void>
  /** Only as they were shown: the computer turns them on at once. */
  bringIn: (wanted: readonly ExternalCliTask[]) => Promise<void>
}

interface Place {
  tarnbotId: string | undefined
  targets: readonly TaskTarget[]
  /** Called before the result is told. */
  onImported: () => void
}

export function useExternalTasks({ tarnbotId, targets, onImported }: Place): ExternalTasks {
  const t = useT()
  const { command } = useConnection()
  const firstProject = useInWorkspace(({ projects }) => projects[0]?.id)
  const { data, refresh: discover } = useRemote('automations.discoverExternal')
  const { busy, run } = useOneAtATime()

  const bringIn = (wanted: readonly ExternalCliTask[]) =>
    run(t('Could not import tasks'), async () => {
      const projectId = tarnbotId ?? firstProject ?? targets.find(({ offered }) => offered)?.id
      const { imported } = await command('automations.importExternal', {
        seen: wanted,
        ...(projectId && { projectId }),
      })
        // Agents write them, and may have given one of them another name or time.
        .catch(failure => failAfterReading(failure, discover))
      haptics.success()
      onImported()
      await discover()
      if (imported.length > 0) tell(t('Imported {count} scheduled tasks', { count: imported.length }))
    })
  return { found: data?.unimported ?? NONE, importing: busy, discover, bringIn }
}
