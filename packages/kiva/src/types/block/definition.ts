import type { DiagramDefinition } from '../../contract/definition.ts'
import type { BlockModel } from './model.ts'
import { parseBlock } from './parseBlock.ts'
import { renderBlock } from './renderBlock.ts'

export const blockDiagram: DiagramDefinition<BlockModel> = {
  type: 'block',
  math: true,
  parse: (text, _config, title) => parseBlock(text, title),
  render: (model, config, options) => renderBlock(model, config, options),
}
