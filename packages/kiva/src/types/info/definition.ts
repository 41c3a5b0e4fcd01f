/*
 * Connects the info parser and renderer to the shared diagram contract; the configuration is
 * dropped and the given title goes to the parser.
 */
import type { DiagramDefinition } from '../../contract/diagramDefinition.ts'
import { type InfoDiagramModel, parseInfo } from './parseInfoDiagram.ts'
import { renderInfo } from './renderInfoDiagram.ts'

export const infoDiagram: DiagramDefinition<InfoDiagramModel> = {
  type: 'info',
  parse: (text, _config, title) => parseInfo(text, title),
  render: (model, _config, options) => renderInfo(model, options),
}
