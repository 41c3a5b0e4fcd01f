// What the paired computer calls itself. An address is no name: until the computer has told one, there is none.
import { useEffect } from 'react'
import { computerTitle } from '@/tarn/pairing/connectionLine'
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
