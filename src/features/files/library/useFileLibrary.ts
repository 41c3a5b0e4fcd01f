// Reads and changes the library of the computer. A change is shown once the computer's list contains it.
import { useState } from 'react'
import { reportRefusal } from '@/features/connection/reportRefusal'
import { useConnection } from '@/features/connection/useConnection'
import { usePolledQuery } from '@/features/connection/usePolledQuery'
import { useCachedQuery } from '@/features/connection/useRemote'
import { useRetryOnReconnect } from '@/features/connection/useRetryOnReconnect'
import { type TextKey, t } from '@/i18n'
import { detailedFailure } from '@/i18n/failures/detailedFailureText'
import type { RunCommand } from '@/tarn/methods/command'
import { usePullToRefresh } from '@/ui/usePullToRefresh'

export function useFileLibrary() {
  const { command } = useConnection()
  const { data, error, refresh, setData } = usePolledQuery('library.list', {})
  const cachedQuery = useCachedQuery('library.list', {})
  const [syncError, setSyncError] = useState<string | null>(null)

  /** `errorTitle` is the title of the dialog that is shown if the change fails. */
  const change = async (errorTitle: TextKey, sendChange: (command: RunCommand) => Promise<unknown>) => {
    try {
      await sendChange(command)
    } catch (reason) {
      await reportRefusal(t(errorTitle), reason, {
        before: data,
        current: () => cachedQuery.snapshot().data,
        refresh,
      })
      return
    }
    await refresh()
  }
  /** `library.sync` makes the computer look for new files before it returns the list. */
  const syncLibrary = () => {
    setSyncError(null)
    return command('library.sync', {}).then(setData, reason => setSyncError(detailedFailure(reason)))
  }
  useRetryOnReconnect(syncError !== null, syncLibrary)
  const { refreshing, onRefresh: sync } = usePullToRefresh(syncLibrary)
  return { library: data, error: syncError ?? error, refreshing, sync, change }
}

export type ChangeFileLibraryFunction = ReturnType<typeof useFileLibrary>['change']
