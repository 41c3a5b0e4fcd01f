/*
 * Connects sequence diagrams to the program: the parser turns text into a model, and the renderer
 * turns that model into a drawing.
 */
import type { DiagramDefinition } from '../../contract/diagramDefinition.ts'
import { parseSequence } from './reading/parseSequenceDiagram.ts'
import { renderSequence } from './renderSequenceDiagram.ts'
import type { SequenceModel } from './sequenceModel.ts'

export const sequenceDiagram: DiagramDefinition<SequenceModel> = {
  type: 'sequence',
  math: true,
  parse: (text, config, title) => parseSequence(text, config, title),
  render: (model, config, options) => renderSequence(model, config, options),
}
