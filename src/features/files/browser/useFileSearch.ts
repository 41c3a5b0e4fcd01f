// Finds files in a folder whose name or content matches the typed text.
import { useState } from 'react'
import { useRemote } from '@/features/connection/useRemote'
import type { FileSearchResult } from '@/tarn/methods/fileMethods'
import type { ProjectOrWorktree } from '@/tarn/methods/gitMethods'
import { useDebounced } from '@/ui/useDebounced'

const DEBOUNCE_MS = 150
const NO_RESULTS: FileSearchResult = { results: [], matches: [] }

interface FileSearch extends FileSearchResult {
  searching: boolean
  error: string | null
  refresh: () => Promise<void>
}

/** Keeps the previous results until the new ones have arrived. */
export function useFileSearch(folder: ProjectOrWorktree, text: string): FileSearch {
  const input = text.trim()
  const query = useDebounced(input, DEBOUNCE_MS)
  const { data, error, refresh } = useRemote('project.search', query === '' ? null : { ...folder, query })
  const [lastResults, setLastResults] = useState(NO_RESULTS)
  if (data && data !== lastResults) setLastResults(data)
  const isCurrent = query === input
  return {
    ...(data ?? (error && isCurrent ? NO_RESULTS : lastResults)),
    searching: !isCurrent || (data === null && error === null),
    error: isCurrent ? error : null,
    refresh,
  }
}
