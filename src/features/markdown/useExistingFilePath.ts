// Where a file lies that an agent named by a relative path: only the computer knows.
import { use, useEffect, useState } from 'react'
import { type FilePathResolver, MarkdownFileCheck } from './markdownContexts'

/** Null until the computer has found it, and where there is none. An empty path asks for nothing. */
export function useExistingFilePath(path: string): string | null {
  const check = use(MarkdownFileCheck)
  const [result, setResult] = useState<{ path: string; check: FilePathResolver; found: string } | null>(null)
  useEffect(() => {
    if (!path || !check || check.peek(path)) return
    let isCurrent = true
    check(path).then(
      found => {
        if (isCurrent && found) setResult({ path, check, found })
      },
      () => {},
    )
    return () => {
      isCurrent = false
    }
  }, [path, check])
  if (result?.path === path && result.check === check) return result.found
  // A name that was asked for before shows in its final form at once.
  return (path && check?.peek(path)) || null
}
