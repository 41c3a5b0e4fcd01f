// The text of a file, read as soon as there is a link to the computer.
import { useEffect, useState } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import { useWhyAway } from '@/features/connection/useConnectionLine'
import type { MediaFile } from '@/tarn/files/mediaRef'
import type { FileContent } from '@/tarn/methods/textFile'

export function useFileContent({ ref, name }: MediaFile, isRequested: boolean) {
  const { command, connected } = useConnection()
  const whyAway = useWhyAway()
  const key = JSON.stringify([ref, name])
  const [read, setRead] = useState<{ key: string; content?: FileContent; error?: string }>({ key })
  const isRead = read.key === key && read.content !== undefined
  useEffect(() => {
    if (isRead || !connected || !isRequested) return
    let wanted = true
    const [ref, name] = JSON.parse(key) as [MediaFile['ref'], string]
    command('project.file', { ref, name }).then(
      content => wanted && setRead({ key, content }),
      failure =>
        wanted && setRead({ key, error: failure instanceof Error ? failure.message : String(failure) }),
    )
    return () => {
      wanted = false
    }
  }, [isRead, connected, isRequested, command, key])
  const { content, error } = read.key === key ? read : {}
  return { content, error: connected || content ? error : whyAway }
}
