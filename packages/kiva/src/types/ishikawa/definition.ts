/*
 * Connects the Ishikawa parser and renderer to the shared diagram contract; the parser gets the
 * text and title, the renderer the model and options.
 */
import type { DiagramDefinition } from '../../contract/diagramDefinition.ts'
import type { IshikawaModel } from './ishikawaModel.ts'
import { parseIshikawa } from './parseIshikawa.ts'
import { renderIshikawa } from './renderIshikawa.ts'

export const ishikawaDiagram: DiagramDefinition<IshikawaModel> = {
  type: 'ishikawa',
  parse: (text, _config, title) => parseIshikawa(text, title),
  render: (model, _config, options) => renderIshikawa(model, options),
}
