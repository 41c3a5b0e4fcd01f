import type { DiagramDefinition } from '../../contract/definition.ts'
import type { FlowchartModel } from './model.ts'
import { parseFlowchart } from './parseFlowchart.ts'
import { renderFlowchart } from './renderFlowchart.ts'

export const flowchartDiagram: DiagramDefinition<FlowchartModel> = {
  type: 'flowchart',
  math: true,
  parse: (text, config, title, _lineOffset, limits) => parseFlowchart(text, config, title, limits),
  render: (model, config, options) => renderFlowchart(model, config, options),
}
