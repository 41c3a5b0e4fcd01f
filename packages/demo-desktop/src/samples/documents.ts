// Sample documents, written by real office programs.
import { readFileSync } from 'node:fs'

export type SampleDocumentName = 'handbook.docx' | 'lamp-hours.xlsx' | 'new-lens.pptx' | 'harbour-rules.pdf'

export function readSampleDocument(name: SampleDocumentName): Buffer {
  return readFileSync(new URL(`documents/${name}`, import.meta.url))
}
