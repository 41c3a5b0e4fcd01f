import type { DiagramTexts } from './diagramTexts.ts'

/** Base class of diagram models with a title and with texts for screen readers. */
export abstract class BaseDiagramModel implements DiagramTexts {
  title?: string
  accTitle?: string
  accDescr?: string

  setAccTitle(text: string): void {
    this.accTitle = text.trimStart()
  }

  setAccDescription(text: string): void {
    this.accDescr = text.replace(/\n\s+/g, '\n')
  }
}
