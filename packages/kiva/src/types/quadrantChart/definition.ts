/*
 * Connects the parser and renderer of quadrant charts to the common diagram interface. Parsing
 * ignores the configuration, so it only affects the drawing.
 */
import type { DiagramDefinition } from '../../contract/diagramDefinition.ts'
import { parseQuadrant } from './parseQuadrant.ts'
import type { QuadrantModel } from './quadrantModel.ts'
import { renderQuadrant } from './renderQuadrant.ts'

export const quadrantChart: DiagramDefinition<QuadrantModel> = {
  type: 'quadrantChart',
  parse: (text, _config, title) => parseQuadrant(text, title),
  render: (model, config, options) => renderQuadrant(model, config, options),
}
