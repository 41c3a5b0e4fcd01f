import type { DiagramDefinition } from '../../contract/definition.ts'
import type { RailroadModel } from './model.ts'
import { parseRailroad } from './parseRailroad.ts'
import { renderRailroad } from './renderRailroad.ts'

export const railroadDiagram: DiagramDefinition<RailroadModel> = {
  type: 'railroad',
  keepAmpersands: true,
  parse: (text, _config, title) => parseRailroad(text, title),
  render: (model, config, options) => renderRailroad(model, config, options),
}
