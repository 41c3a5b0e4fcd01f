import type { DiagramDefinition } from '../../contract/diagramDefinition.ts'
import type { FlowchartModel } from '../flowchart/flowchartModel.ts'
import { parseFlowchart } from '../flowchart/parseFlowchart.ts'
import { renderFlowchart } from '../flowchart/renderFlowchart.ts'
import { swimlaneLayoutStrategy } from './swimlaneLayoutStrategy.ts'

/**
 * A flowchart whose outermost subgraphs are drawn as swimlanes: parallel columns or rows that cross the whole diagram.
 */
export const swimlaneDiagram: DiagramDefinition<FlowchartModel> = {
  type: 'swimlane',
  math: true,
  parse: (text, config, title, _lineOffset, limits) => parseFlowchart(text, config, title, limits),
  render: (model, config, options) => renderFlowchart(model, config, options, swimlaneLayoutStrategy),
}
