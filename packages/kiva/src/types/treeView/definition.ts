/*
 * Joins the parser and the renderer of tree views in one definition. The configuration goes to the
 * renderer but isn't passed to the parser.
 */
import type { DiagramDefinition } from '../../contract/diagramDefinition.ts'
import { parseTreeView } from './parseTreeView.ts'
import { renderTreeView } from './renderTreeView.ts'
import type { TreeViewModel } from './treeViewModel.ts'

export const treeViewDiagram: DiagramDefinition<TreeViewModel> = {
  type: 'treeView',
  parse: (text, _config, title) => parseTreeView(text, title),
  render: (model, config, options) => renderTreeView(model, config, options),
}
