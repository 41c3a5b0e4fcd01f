/*
 * Connects the treemap parser and renderer under one diagram type, so that the model returned by
 * `parse` is what `render` draws.
 */
import type { DiagramDefinition } from '../../contract/diagramDefinition.ts'
import { parseTreemap } from './parseTreemap.ts'
import { renderTreemap } from './renderTreemap.ts'
import type { TreemapModel } from './treemapModel.ts'

export const treemapDiagram: DiagramDefinition<TreemapModel> = {
  type: 'treemap',
  parse: (text, _config, title) => parseTreemap(text, title),
  render: (model, config, options) => renderTreemap(model, config, options),
}
