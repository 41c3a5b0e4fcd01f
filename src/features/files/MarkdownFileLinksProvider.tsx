// Wraps a text from the computer. Its images and links then refer to files in the text's project, folder or chat.
import type { ReactNode } from 'react'
import { FileOpener, MarkdownFileScope, type RelativePathBase } from '@/features/markdown/markdownContexts'
import { fileOpenRouteParams, parseThreadOutputLink } from '@/tarn/files/fileToOpen'
import { resolvePath } from '@/tarn/files/paths'
import { openFileFromRouteParams, openWorkingFile } from './browser/openWorkingFile'

interface MarkdownFileLinksProviderProps {
  /** Null for a text that doesn't come from a project, folder or chat. */
  relativePathBase: RelativePathBase | null
  children: ReactNode
}

export function MarkdownFileLinksProvider({ relativePathBase, children }: MarkdownFileLinksProviderProps) {
  const open =
    relativePathBase &&
    ((path: string, line?: number) =>
      parseThreadOutputLink(path)
        ? openFileFromRouteParams(fileOpenRouteParams(path, { ...relativePathBase, explicitLine: line }))
        : openWorkingFile(relativePathBase, resolvePath(relativePathBase.folder ?? '', path), line))
  return (
    <MarkdownFileScope value={relativePathBase}>
      <FileOpener value={open ?? undefined}>{children}</FileOpener>
    </MarkdownFileScope>
  )
}
