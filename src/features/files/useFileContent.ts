// The text of a file, read as soon as there is a link to the computer.
import { useEffect, useState } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import { useWhyMissing } from '@/features/connection/useConnectionLine'
import { ask, askAhead } from '@/features/media/askedAhead'
import type { MediaFile } from '@/tarn/files/mediaRef'
import type { FileContent } from '@/tarn/methods/textFile'

export function useFileContent({ ref, name }: MediaFile, isRequested: boolean) {
  const { command, deviceKey, connected } = useConnection()
  // A string stays equal when the caller passes a new but equal `ref` object, so the effect below
  // doesn't start again at each render.
  const key = JSON.stringify([ref, name])
  const [read, setRead] = useState<{ key: string; content?: FileContent; error?: string }>({ key })
  // Only content counts as read. After an error, a new connection runs the effect again, while a
  // text that has loaded isn't fetched twice.
  const isRead = read.key === key && read.content !== undefined
  // A long text is under way while its screen is built.
  useState(() => isRequested && connected && askAhead({ command, deviceKey }, 'project.file', { ref, name }))
  useEffect(() => {
    if (isRead || !connected || !isRequested) return
    // Cleared on cleanup, so a late answer for a former file or connection is dropped.
    let wanted = true
    const [ref, name] = JSON.parse(key) as [MediaFile['ref'], string]
    ask({ command, deviceKey }, 'project.file', { ref, name }).then(
      content => wanted && setRead({ key, content }),
      failure =>
        wanted && setRead({ key, error: failure instanceof Error ? failure.message : String(failure) }),
    )
    return () => {
      wanted = false
    }
  }, [isRead, connected, isRequested, command, deviceKey, key])
  // After a change of file, the state still holds the former result until the new one arrives. Its
  // key differs, so it isn't returned.
  const { content, error } = read.key === key ? read : {}
  return { content, error: useWhyMissing(content !== undefined, error) ?? undefined }
}
