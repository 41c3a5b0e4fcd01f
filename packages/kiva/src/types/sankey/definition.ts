/*
 * Connects the two halves of Sankey support: `parse` turns text and title into the model that
 * `render` draws, and only `render` uses the config.
 */
import type { DiagramDefinition } from '../../contract/diagramDefinition.ts'
import { parseSankey } from './parseSankey.ts'
import { renderSankey } from './renderSankey.ts'
import type { SankeyModel } from './sankeyModel.ts'

export const sankeyDiagram: DiagramDefinition<SankeyModel> = {
  type: 'sankey',
  parse: (text, _config, title) => parseSankey(text, title),
  render: (model, config, options) => renderSankey(model, config, options),
}
