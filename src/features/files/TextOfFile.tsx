// What the text of a file has around it: its pictures lie beside it, and its links lead to the files there.
import type { ReactNode } from 'react'
import { FileOpener, MarkdownFileScope } from '@/features/markdown/contexts'
import type { MediaRef } from '@/tarn/files/mediaRef'
import { pathFrom } from '@/tarn/files/paths'
import { openWorkingFile } from './browser/openWorkingFile'
import { placeOfText } from './textPlace'

interface TextOfFileProps {
  /** Null for a text that is no file. */
  of: MediaRef | null
  children: ReactNode
}

export function TextOfFile({ of, children }: TextOfFileProps) {
  const place = of && placeOfText(of)
  const open =
    place &&
    ((path: string, line?: number) => openWorkingFile(place, pathFrom(place.folder ?? '', path), line))
  return (
    <MarkdownFileScope value={place}>
      <FileOpener value={open ?? undefined}>{children}</FileOpener>
    </MarkdownFileScope>
  )
}
