import type { DiagramDefinition } from '../../contract/definition.ts'
import type { IshikawaModel } from './model.ts'
import { parseIshikawa } from './parseIshikawa.ts'
import { renderIshikawa } from './renderIshikawa.ts'

export const ishikawaDiagram: DiagramDefinition<IshikawaModel> = {
  type: 'ishikawa',
  parse: (text, _config, title) => parseIshikawa(text, title),
  render: (model, _config, options) => renderIshikawa(model, options),
}
