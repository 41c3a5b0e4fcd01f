/*
 * Connects the railroad diagram type to its two halves: `parse` makes a model from text and title,
 * ignoring the config, and `render` draws it.
 */
import type { DiagramDefinition } from '../../contract/diagramDefinition.ts'
import { parseRailroad } from './parseRailroad.ts'
import type { RailroadModel } from './railroadModel.ts'
import { renderRailroad } from './renderRailroad.ts'

export const railroadDiagram: DiagramDefinition<RailroadModel> = {
  type: 'railroad',
  keepAmpersands: true,
  parse: (text, _config, title) => parseRailroad(text, title),
  render: (model, config, options) => renderRailroad(model, config, options),
}
