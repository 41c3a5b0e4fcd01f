// Returns the name that the paired computer reports for itself, or null until it has reported one. The computer's
// address doesn't count as a name.
import { useEffect } from 'react'
import { computerTitle } from '@/tarn/pairing/connectionStatus'
import { useConnection } from './useConnection'
import { useRemote } from './useRemote'

export function useComputerName(): string | null {
  const { computer, rememberName } = useConnection()
  const reportedName = useRemote('account.overview').data?.computer?.name
  useEffect(() => {
    if (reportedName) rememberName(reportedName)
  }, [reportedName, rememberName])
  return computerTitle(reportedName, computer?.name)
}
