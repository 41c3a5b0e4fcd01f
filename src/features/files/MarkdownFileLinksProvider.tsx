// Wraps a text from the computer. Its images and links then refer to files in the text's project, folder or chat.
import type { ReactNode } from 'react'
import {
  FileOpener,
  LocalPreviewOpener,
  MarkdownFileScope,
  PicturesUseFileOpener,
  type RelativePathBase,
} from '@/features/markdown/markdownContexts'
import { fileOpenRouteParams, parseThreadOutputLink } from '@/tarn/files/fileToOpen'
import { isAbsoluteLocalPath } from '@/tarn/files/localPaths'
import { isInHomeFolder, resolvePath } from '@/tarn/files/paths'
import { openFileFromRouteParams, openWorkingFile } from './browser/openWorkingFile'
import { useOpenDevServerPreview } from './devPreview/useOpenDevServerPreview'

interface MarkdownFileLinksProviderProps {
  /** Null for a text that doesn't come from a project, folder or chat. Its links can only open absolute paths. */
  relativePathBase: RelativePathBase | null
  children: ReactNode
}

export function MarkdownFileLinksProvider({ relativePathBase, children }: MarkdownFileLinksProviderProps) {
  const openPreview = useOpenDevServerPreview(relativePathBase?.threadId ?? '')
  const openFile = (path: string, line?: number) => {
    if (parseThreadOutputLink(path))
      openFileFromRouteParams(fileOpenRouteParams(path, { ...relativePathBase, explicitLine: line }))
    else if (relativePathBase || isAbsoluteLocalPath(path) || isInHomeFolder(path))
      openWorkingFile(relativePathBase ?? {}, resolvePath(relativePathBase?.folder ?? '', path), line)
  }
  return (
    <MarkdownFileScope value={relativePathBase}>
      <FileOpener value={openFile}>
        <PicturesUseFileOpener value={false}>
          <LocalPreviewOpener value={openPreview}>{children}</LocalPreviewOpener>
        </PicturesUseFileOpener>
      </FileOpener>
    </MarkdownFileScope>
  )
}
