/*
 * Connects the flowchart parser and renderer to the common diagram interface: the model that
 * `parse` returns is what `render` draws.
 */
import type { DiagramDefinition } from '../../contract/diagramDefinition.ts'
import type { FlowchartModel } from './flowchartModel.ts'
import { parseFlowchart } from './parseFlowchart.ts'
import { renderFlowchart } from './renderFlowchart.ts'

export const flowchartDiagram: DiagramDefinition<FlowchartModel> = {
  type: 'flowchart',
  math: true,
  // The line offset isn't used, but its parameter must stay to keep `limits` in fifth place.
  parse: (text, config, title, _lineOffset, limits) => parseFlowchart(text, config, title, limits),
  render: (model, config, options) => renderFlowchart(model, config, options),
}
