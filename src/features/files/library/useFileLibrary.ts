// The library as the computer keeps it. A change is told to the computer, and shows once it is listed there.
import { useState } from 'react'
import { reportRefusal } from '@/features/connection/reportRefusal'
import { useConnection } from '@/features/connection/useConnection'
import { usePolledQuery } from '@/features/connection/usePolledQuery'
import { useCachedQuery } from '@/features/connection/useRemote'
import { type TextKey, t } from '@/i18n'
import { detailedFailure } from '@/i18n/failures/detailedFailure'
import type { RunCommand } from '@/tarn/methods/command'
import { usePullToRefresh } from '@/ui/usePullToRefresh'

export function useFileLibrary() {
  const { command } = useConnection()
  const { data, error, refresh, set } = usePolledQuery('library.list', {})
  const cachedQuery = useCachedQuery('library.list', {})
  const [syncError, setSyncError] = useState<string | null>(null)

  /** `errorTitle` heads the dialog that tells why it could not be done. */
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
  /** The computer first looks for new files. */
  const { refreshing, onRefresh: sync } = usePullToRefresh(() => {
    setSyncError(null)
    return command('library.sync', {}).then(set, reason => setSyncError(detailedFailure(reason)))
  })
  return { library: data, error: syncError ?? error, refreshing, sync, change }
}

export type ChangeFileLibrary = ReturnType<typeof useFileLibrary>['change']
