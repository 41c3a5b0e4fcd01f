// The library as the computer keeps it. A change is told to the computer, and shows once it is listed there.
import { useState } from 'react'
import { reportRefusal } from '@/features/connection/reportRefusal'
import { useConnection } from '@/features/connection/useConnection'
import { useReading } from '@/features/connection/useReading'
import { useQuestion } from '@/features/connection/useRemote'
import { type TextKey, t } from '@/i18n'
import { saidFailure } from '@/i18n/failures/saidFailure'
import type { Command } from '@/tarn/methods/vocabulary'
import { usePull } from '@/ui/usePull'

export function useLibrary() {
  const { command } = useConnection()
  const { data, error, refresh, set } = useReading('library.list', {})
  const question = useQuestion('library.list', {})
  const [syncError, setSyncError] = useState<string | null>(null)

  /** `failure` heads the dialog that tells why it could not be done. */
  const change = async (failure: TextKey, work: (command: Command) => Promise<unknown>) => {
    try {
      await work(command)
    } catch (reason) {
      await reportRefusal(t(failure), reason, { seen: data, read: () => question.snapshot().data, refresh })
      return
    }
    await refresh()
  }
  /** The computer first looks for new files. */
  const { refreshing, onRefresh: sync } = usePull(() => {
    setSyncError(null)
    return command('library.sync', {}).then(set, reason => setSyncError(saidFailure(reason)))
  })
  return { library: data, error: syncError ?? error, refreshing, sync, change }
}

export type ChangeLibrary = ReturnType<typeof useLibrary>['change']
