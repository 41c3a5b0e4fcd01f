// Files of a folder whose name or content fits what is typed.
import { useState } from 'react'
import { useRemote } from '@/features/connection/useRemote'
import type { FoundFiles } from '@/tarn/methods/files'
import type { WorkingFolder } from '@/tarn/methods/git'
import { useAfterPause } from '@/ui/useAfterPause'

const PAUSE_MS = 150
const NOTHING: FoundFiles = { results: [], matches: [] }

interface FileSearch extends FoundFiles {
  searching: boolean
  error: string | null
  refresh: () => Promise<void>
}

/** The hits of the last word stay until those of the next are there. */
export function useFileSearch(folder: WorkingFolder, text: string): FileSearch {
  const typed = text.trim()
  const query = useAfterPause(typed, PAUSE_MS)
  const { data, error, refresh } = useRemote('project.search', query === '' ? null : { ...folder, query })
  const [last, setLast] = useState(NOTHING)
  if (data && data !== last) setLast(data)
  const isCurrent = query === typed
  return {
    ...(data ?? (error && isCurrent ? NOTHING : last)),
    searching: !isCurrent || (data === null && error === null),
    error: isCurrent ? error : null,
    refresh,
  }
}
