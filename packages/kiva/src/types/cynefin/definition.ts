/*
 * Connects the Cynefin parser to its renderer: the model that `parse` returns is the one that
 * `render` takes.
 */
import type { DiagramDefinition } from '../../contract/diagramDefinition.ts'
import { type CynefinModel, parseCynefin } from './parseCynefin.ts'
import { renderCynefin } from './renderCynefin.ts'

export const cynefinDiagram: DiagramDefinition<CynefinModel> = {
  type: 'cynefin',
  parse: (text, _config, title) => parseCynefin(text, title),
  render: (model, config, options) => renderCynefin(model, config, options),
}
