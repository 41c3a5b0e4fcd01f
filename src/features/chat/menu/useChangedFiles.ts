// How many files are changed where a chat works, followed while somebody may look.
import { useEffect, useState } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import { isAppActive } from '@/ui/activity/appActive'

const PERIOD_MS = 10_000

/** 0 while it is not known. */
export function useChangedFiles(projectId: string, enabled: boolean, worktreePath?: string): number {
  const { command } = useConnection()
  const place = JSON.stringify([projectId, worktreePath])
  const [counted, setCounted] = useState({ place, files: 0 })
  useEffect(() => {
    if (!enabled) return
    let isCurrent = true
    let timer: ReturnType<typeof setTimeout>
    const count = async () => {
      const reply = isAppActive()
        ? await command('project.git', { projectId, ...(worktreePath && { worktreePath }) }).catch(() => null)
        : null
      if (!isCurrent) return
      if (reply) setCounted({ place, files: reply.files })
      timer = setTimeout(count, PERIOD_MS)
    }
    void count()
    return () => {
      isCurrent = false
      clearTimeout(timer)
    }
  }, [projectId, worktreePath, place, enabled, command])
  return counted.place === place ? counted.files : 0
}
