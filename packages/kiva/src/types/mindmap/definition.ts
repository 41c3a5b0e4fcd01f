/*
 * Connects the mindmap type to the indentation parser, which adds the nodes to the model it is
 * given, and to the function that draws the model.
 */
import type { DiagramDefinition } from '../../contract/diagramDefinition.ts'
import { MindmapModel } from './mindmapModel.ts'
import { parseIndentedTree } from './parseIndentedTree.ts'
import { renderMindmap } from './renderMindmap.ts'

export const mindmapDiagram: DiagramDefinition<MindmapModel> = {
  type: 'mindmap',
  math: true,
  parse: (text, _config, title) => {
    const model = new MindmapModel(title)
    parseIndentedTree(text, model, false)
    return model
  },
  render: (model, config, options) => renderMindmap(model, config, options),
}
