// What the paired computer calls itself. An address is no name: until the computer has told one, there is none.
import { useEffect } from 'react'
import { useConnection } from './useConnection'
import { useRemote } from './useRemote'

const ADDRESS = /^(localhost|\d{1,3}(\.\d{1,3}){3}|\[?[\da-f]*:[\da-f:.]+\]?)(:\d+)?$/i

export function useComputerName(): string | null {
  const { computer, rememberName } = useConnection()
  const told = useRemote('account.overview').data?.computer?.name?.trim()
  useEffect(() => {
    if (told) rememberName(told)
  }, [told, rememberName])
  const remembered = computer?.name.trim()
  return told || (remembered && !ADDRESS.test(remembered) ? remembered : null)
}
