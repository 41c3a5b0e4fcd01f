// What a text has around it that belongs somewhere on the computer: its pictures lie there, and its links lead to
// the files there.
import type { ReactNode } from 'react'
import { FileOpener, MarkdownFileScope, type TextPlace } from '@/features/markdown/contexts'
import { pathFrom } from '@/tarn/files/paths'
import { openWorkingFile } from './browser/openWorkingFile'

interface PlacedTextProps {
  /** Null for a text that belongs nowhere. */
  place: TextPlace | null
  children: ReactNode
}

export function PlacedText({ place, children }: PlacedTextProps) {
  const open =
    place &&
    ((path: string, line?: number) => openWorkingFile(place, pathFrom(place.folder ?? '', path), line))
  return (
    <MarkdownFileScope value={place}>
      <FileOpener value={open ?? undefined}>{children}</FileOpener>
    </MarkdownFileScope>
  )
}
