import type { DiagramDefinition } from '../../contract/definition.ts'
import type { QuadrantModel } from './model.ts'
import { parseQuadrant } from './parseQuadrant.ts'
import { renderQuadrant } from './renderQuadrant.ts'

export const quadrantChart: DiagramDefinition<QuadrantModel> = {
  type: 'quadrantChart',
  parse: (text, _config, title) => parseQuadrant(text, title),
  render: (model, config, options) => renderQuadrant(model, config, options),
}
