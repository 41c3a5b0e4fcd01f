/*
 * Ties the parser and the renderer of class diagrams into one definition, in which the model that
 * parse returns is what render draws.
 */
import type { DiagramDefinition } from '../../contract/diagramDefinition.ts'
import type { ClassDiagramModel } from './classDiagramModel.ts'
import { parseClassDiagram } from './parseClassDiagram.ts'
import { renderClassDiagram } from './renderClassDiagram.ts'

export const classDiagram: DiagramDefinition<ClassDiagramModel> = {
  type: 'class',
  math: true,
  parse: (text, config, title) => parseClassDiagram(text, config, title),
  render: (model, config, options) => renderClassDiagram(model, config, options),
}
