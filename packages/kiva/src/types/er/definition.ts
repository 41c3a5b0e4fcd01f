/*
 * Connects the two halves of entity relationship diagrams: the model that `parse` builds from the
 * text is what `render` draws.
 */
import type { DiagramDefinition } from '../../contract/diagramDefinition.ts'
import type { ErModel } from './erModel.ts'
import { parseErDiagram } from './parseErDiagram.ts'
import { renderEr } from './renderEr.ts'

export const erDiagram: DiagramDefinition<ErModel> = {
  type: 'er',
  math: true,
  parse: (text, config, title) => parseErDiagram(text, config, title),
  render: (model, config, options) => renderEr(model, config, options),
}
