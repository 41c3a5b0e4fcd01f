/*
 * Combines the parser and renderer of venn diagrams into one definition, linked by `VennModel`.
 */
import type { DiagramDefinition } from '../../contract/diagramDefinition.ts'
import { parseVenn } from './parseVenn.ts'
import { renderVenn } from './renderVenn.ts'
import type { VennModel } from './vennModel.ts'

export const vennDiagram: DiagramDefinition<VennModel> = {
  type: 'venn',
  // Drops the config here and in `render`, so neither step receives it.
  parse: (text, _config, title) => parseVenn(text, title),
  render: (model, _config, options) => renderVenn(model, options),
}
