/*
 * Connects the pie type to its parser and renderer; the config is only passed on for the drawing.
 */
import type { DiagramDefinition } from '../../contract/diagramDefinition.ts'
import { type PieModel, parsePie } from './parsePie.ts'
import { renderPie } from './renderPie.ts'

export const pieDiagram: DiagramDefinition<PieModel> = {
  type: 'pie',
  parse: (text, _config, title) => parsePie(text, title),
  render: (model, config, options) => renderPie(model, config, options),
}
