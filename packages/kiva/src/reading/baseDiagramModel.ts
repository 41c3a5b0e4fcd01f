import type { DiagramTexts } from './diagramTexts.ts'

/** What the models of many types share: what a diagram says about itself, also to those who can't see it. */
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
