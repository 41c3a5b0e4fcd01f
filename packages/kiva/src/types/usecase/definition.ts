/*
 * Fits use case diagrams into the common diagram contract: parse turns text into a UsecaseModel,
 * without the config, and render draws that model.
 */
import type { DiagramDefinition } from '../../contract/diagramDefinition.ts'
import { parseUsecase } from './parseUsecase.ts'
import { renderUsecase } from './renderUsecase.ts'
import type { UsecaseModel } from './usecaseModel.ts'

export const usecaseDiagram: DiagramDefinition<UsecaseModel> = {
  type: 'usecase',
  math: true,
  parse: (text, _config, title) => parseUsecase(text, title),
  render: (model, config, options) => renderUsecase(model, config, options),
}
