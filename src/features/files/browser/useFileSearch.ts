// Files of a folder whose name or content fits what is typed.

import { useEffect, useState } from 'react'
import { useWhenBack } from '@/features/connection/useWhenBack'
import { useWhenOnline } from '@/features/connection/useWhenOnline'
import { useAsker } from '@/features/media/useMediaSource'
import { saidFailure } from '@/i18n/failures/saidFailure'
import type { FoundFiles } from '@/tarn/methods/files'
import type { WorkingFolder } from '@/tarn/methods/git'

/** Nobody reads the hits of a word that is still being typed. */
const PAUSE_MS = 150
const NOTHING: FoundFiles = { results: [], matches: [] }

interface Reply extends FoundFiles {
  scope: string
  query: string
  error?: string
}

export interface FileSearch extends Pick<FoundFiles, 'results' | 'matches'> {
  searching: boolean
  error?: string
}

export function useFileSearch({ projectId, worktreePath }: WorkingFolder, text: string): FileSearch {
  const { command } = useAsker()
  const query = text.trim()
  const scope = `${projectId}\n${worktreePath ?? ''}`
  const [reply, setReply] = useState<Reply | null>(null)
  const [attempt, setAttempt] = useState(0)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each attempt asks again
  useEffect(() => {
    if (!query) return
    let wanted = true
    const folder = { projectId, ...(worktreePath && { worktreePath }) }
    const timer = setTimeout(() => {
      command('project.search', { ...folder, query }).then(
        found => wanted && setReply({ scope, query, ...found }),
        failure => {
          const error = saidFailure(failure)
          if (wanted) setReply({ scope, query, ...NOTHING, error })
        },
      )
    }, PAUSE_MS)
    return () => {
      wanted = false
      clearTimeout(timer)
    }
  }, [projectId, worktreePath, scope, query, command, attempt])

  const isCurrent = reply?.scope === scope && reply.query === query
  const hasFailed = isCurrent && reply.error !== undefined
  const again = () => setAttempt(attempt + 1)
  useWhenBack(() => hasFailed && again())
  useWhenOnline(hasFailed, again)
  // The hits of the last word stay until those of the next are there.
  const { results, matches } = query && reply?.scope === scope ? reply : NOTHING
  return {
    results,
    matches,
    searching: query !== '' && !isCurrent,
    ...(isCurrent && reply.error && { error: reply.error }),
  }
}
