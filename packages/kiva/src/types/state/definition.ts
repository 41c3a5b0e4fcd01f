import type { DiagramDefinition } from '../../contract/definition.ts'
import type { StateDiagramModel } from './model.ts'
import { parseStateDiagram } from './parseStateDiagram.ts'
import { renderStateDiagram } from './renderStateDiagram.ts'

export const stateDiagram: DiagramDefinition<StateDiagramModel> = {
  type: 'state',
  math: true,
  parse: (text, config, title) => parseStateDiagram(text, config, title),
  render: (model, config, options) => renderStateDiagram(model, config, options),
}
