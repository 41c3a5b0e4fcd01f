// Wraps a text from the computer. Its images and links then refer to files in the text's project, folder or chat.
import type { ReactNode } from 'react'
import { FileOpener, MarkdownFileScope, type RelativePathScope } from '@/features/markdown/markdownContexts'
import { resolvePath } from '@/tarn/files/paths'
import { openWorkingFile } from './browser/openWorkingFile'

interface FileScopeProviderProps {
  /** Null for a text that doesn't come from a project, folder or chat. */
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
