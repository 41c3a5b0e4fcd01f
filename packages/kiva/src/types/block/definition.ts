/*
 * Joins the parser and the renderer of block diagrams: the `BlockModel` that `parse` builds,
 * without reading the configuration, is what `render` draws.
 */
import type { DiagramDefinition } from '../../contract/diagramDefinition.ts'
import type { BlockModel } from './blockDiagramModel.ts'
import { parseBlock } from './parseBlockDiagram.ts'
import { renderBlockDiagram } from './renderBlockDiagram.ts'

export const blockDiagram: DiagramDefinition<BlockModel> = {
  type: 'block',
  math: true,
  parse: (text, _config, title) => parseBlock(text, title),
  render: (model, config, options) => renderBlockDiagram(model, config, options),
}
