/*
 * Ties the chart's parser to its renderer through a shared model type, so both must change
 * together when that model changes.
 */
import type { DiagramDefinition } from '../../contract/diagramDefinition.ts'
import { parseXyChart } from './parseXyChart.ts'
import { renderXyChart } from './renderXyChart.ts'
import type { XyChartModel } from './xyChartModel.ts'

export const xychartDiagram: DiagramDefinition<XyChartModel> = {
  type: 'xychart',
  section: 'xyChart',
  // The config isn't passed on, so settings can only take effect in `render`.
  parse: (text, _config, title) => parseXyChart(text, title),
  render: (model, config, options) => renderXyChart(model, config, options),
}
