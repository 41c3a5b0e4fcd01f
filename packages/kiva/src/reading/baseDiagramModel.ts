import type { DiagramTexts } from './diagramTexts.ts'

/** Base class of diagram models with a title and with texts for screen readers. */
export abstract class BaseDiagramModel implements DiagramTexts {
  title?: string
  accTitle?: string
  accDescr?: string

  setAccTitle(accessibilityTitle: string): void {
    this.accTitle = accessibilityTitle.trimStart()
  }

  setAccDescription(accessibilityDescription: string): void {
    this.accDescr = accessibilityDescription.replace(/\n\s+/g, '\n')
  }
}
