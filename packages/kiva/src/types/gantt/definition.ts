/*
 * Joins the two halves of gantt support: `parse` turns text into a `GanttModel`, and `render`
 * draws from such a model.
 */
import type { DiagramDefinition } from '../../contract/diagramDefinition.ts'
import type { GanttModel } from './ganttModel.ts'
import { parseGantt } from './parseGantt.ts'
import { renderGantt } from './renderGantt.ts'

export const ganttDiagram: DiagramDefinition<GanttModel> = {
  type: 'gantt',
  parse: (text, config, title) => parseGantt(text, config, title),
  render: (model, config, options) => renderGantt(model, config, options),
}
