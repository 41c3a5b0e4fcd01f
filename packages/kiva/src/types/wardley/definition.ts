/*
 * Connects the steps for a Wardley map: the text and title are parsed to statements, these become
 * the model, and rendering draws it. Parsing ignores the configuration.
 */
import type { DiagramDefinition } from '../../contract/diagramDefinition.ts'
import { buildWardleyModel } from './buildWardleyModel.ts'
import { parseWardleyGrammar } from './parseWardleyMap.ts'
import { renderWardley } from './renderWardley.ts'
import type { WardleyModel } from './wardleyModel.ts'

export const wardleyDiagram: DiagramDefinition<WardleyModel> = {
  type: 'wardley',
  section: 'wardley-beta',
  parse: (text, _config, title) => buildWardleyModel(parseWardleyGrammar(text, title)),
  render: (model, config, options) => renderWardley(model, config, options),
}
