/*
 * Connects the kanban type to the indentation parser it shares with mind maps, which fills a new
 * KanbanModel in place, and to the function that draws it.
 */
import type { DiagramDefinition } from '../../contract/diagramDefinition.ts'
import { parseIndentedTree } from '../mindmap/parseIndentedTree.ts'
import { KanbanModel } from './kanbanModel.ts'
import { renderKanban } from './renderKanban.ts'

export const kanbanDiagram: DiagramDefinition<KanbanModel> = {
  type: 'kanban',
  math: true,
  parse: (text, _config, title) => {
    const model = new KanbanModel(title)
    parseIndentedTree(text, model, true)
    return model
  },
  render: (model, config, options) => renderKanban(model, config, options),
}
