import type { DiagramDefinition } from '../../contract/definition.ts'
import { type InfoModel, parseInfo } from './parseInfo.ts'
import { renderInfo } from './renderInfo.ts'

export const infoDiagram: DiagramDefinition<InfoModel> = {
  type: 'info',
  parse: (text, _config, title) => parseInfo(text, title),
  render: (model, _config, options) => renderInfo(model, options),
}
