// Asks the computer for the location of a file that an agent mentioned by its relative path.
import { use, useEffect, useState } from 'react'
import { type FileExistenceChecker, MarkdownFileCheck } from './markdownContexts'

/**
 * Returns null until the computer has found the file, and if the file doesn't exist. An empty path causes no request.
 */
export function useExistingFilePath(path: string): string | null {
  const check = use(MarkdownFileCheck)
  const [result, setResult] = useState<{ path: string; check: FileExistenceChecker; found: string } | null>(
    null,
  )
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
  // Use the cached result, so that a known file is shown as a link from the first render.
  return (path && check?.peek(path)) || null
}
