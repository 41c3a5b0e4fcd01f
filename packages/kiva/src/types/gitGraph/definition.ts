/*
 * Connects the parser and the renderer of git graphs: the model that `parse` returns is what
 * `render` takes.
 */
import type { DiagramDefinition } from '../../contract/diagramDefinition.ts'
import { type GitGraphModel, parseGitGraph } from './parseGitGraph.ts'
import { renderGitGraph } from './renderGitGraph.ts'

export const gitGraphDiagram: DiagramDefinition<GitGraphModel> = {
  type: 'gitGraph',
  parse: (text, config, title) => parseGitGraph(text, config, title),
  render: (model, config, options) => renderGitGraph(model, config, options),
}
