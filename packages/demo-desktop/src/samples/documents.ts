// Files of office programs, as those programs wrote them.
import { readFileSync } from 'node:fs'

export type DocumentSample = 'handbook.docx' | 'lamp-hours.xlsx' | 'new-lens.pptx' | 'harbour-rules.pdf'

export function documentSample(name: DocumentSample): Buffer {
  return readFileSync(new URL(`documents/${name}`, import.meta.url))
}
