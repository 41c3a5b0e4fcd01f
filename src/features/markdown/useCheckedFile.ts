// Where a file lies that an agent named by a relative path: only the computer knows.
import { use, useEffect, useState } from 'react'
import { type FileCheck, MarkdownFileCheck } from './contexts'

/** Null until the computer has found it, and where there is none. An empty path asks for nothing. */
export function useCheckedFile(path: string): string | null {
  const check = use(MarkdownFileCheck)
  const [answer, setAnswer] = useState<{ path: string; check: FileCheck; found: string } | null>(null)
  useEffect(() => {
    if (!path || !check || check.peek(path)) return
    let asked = true
    check(path).then(
      found => {
        if (asked && found) setAnswer({ path, check, found })
      },
      () => {},
    )
    return () => {
      asked = false
    }
  }, [path, check])
  if (answer?.path === path && answer.check === check) return answer.found
  // A name that was asked for before shows in its final form at once.
  return (path && check?.peek(path)) || null
}
