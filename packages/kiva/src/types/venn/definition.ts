import type { DiagramDefinition } from '../../contract/definition.ts'
import type { VennModel } from './model.ts'
import { parseVenn } from './parseVenn.ts'
import { renderVenn } from './renderVenn.ts'

export const vennDiagram: DiagramDefinition<VennModel> = {
  type: 'venn',
  parse: (text, _config, title) => parseVenn(text, title),
  render: (model, _config, options) => renderVenn(model, options),
}
