/*
 * Connects the parser and the renderer of state diagrams in one definition, whose `render` takes
 * the model that its `parse` returns.
 */
import type { DiagramDefinition } from '../../contract/diagramDefinition.ts'
import { parseStateDiagram } from './parseStateDiagram.ts'
import { renderStateDiagram } from './renderStateDiagram.ts'
import type { StateDiagramModel } from './stateDiagramModel.ts'

export const stateDiagram: DiagramDefinition<StateDiagramModel> = {
  type: 'state',
  math: true,
  parse: (text, config, title) => parseStateDiagram(text, config, title),
  render: (model, config, options) => renderStateDiagram(model, config, options),
}
