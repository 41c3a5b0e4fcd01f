/*
 * Joins the C4 parser and renderer under one definition: text and title become a model, from which
 * the drawing is made.
 */
import type { DiagramDefinition } from '../../contract/diagramDefinition.ts'
import type { C4Model } from './c4Model.ts'
import { parseC4 } from './parseC4.ts'
import { renderC4 } from './renderC4.ts'

export const c4Diagram: DiagramDefinition<C4Model> = {
  type: 'c4',
  parse: (text, _config, title) => parseC4(text, title),
  render: (model, _config, options) => renderC4(model, options),
}
