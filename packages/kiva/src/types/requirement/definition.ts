/*
 * Registers requirement diagrams under their type name and connects both steps: parseRequirement
 * turns the text into a model, and renderRequirement turns that model into a drawing.
 */
import type { DiagramDefinition } from '../../contract/diagramDefinition.ts'
import { parseRequirement } from './parseRequirementDiagram.ts'
import { renderRequirement } from './renderRequirementDiagram.ts'
import type { RequirementModel } from './requirementModel.ts'

export const requirementDiagram: DiagramDefinition<RequirementModel> = {
  type: 'requirement',
  math: true,
  parse: (text, config, title) => parseRequirement(text, config, title),
  render: (model, config, options) => renderRequirement(model, config, options),
}
