// What a text has around it that belongs somewhere on the computer: its pictures lie there, and its links lead to
// the files there.
import type { ReactNode } from 'react'
import { FileOpener, MarkdownFileScope, type RelativePathScope } from '@/features/markdown/markdownContexts'
import { resolvePath } from '@/tarn/files/paths'
import { openWorkingFile } from './browser/openWorkingFile'

interface FileScopeProviderProps {
  /** Null for a text that belongs nowhere. */
  scope: RelativePathScope | null
  children: ReactNode
}

export function MarkdownFileScopeProvider({ scope, children }: FileScopeProviderProps) {
  const open =
    scope &&
    ((path: string, line?: number) => openWorkingFile(scope, resolvePath(scope.folder ?? '', path), line))
  return (
    <MarkdownFileScope value={scope}>
      <FileOpener value={open ?? undefined}>{children}</FileOpener>
    </MarkdownFileScope>
  )
}
