import type { DiagramDefinition } from '../../contract/diagramDefinition.ts'
import { parseRequirement } from './parseRequirement.ts'
import { renderRequirement } from './renderRequirement.ts'
import type { RequirementModel } from './requirementModel.ts'

export const requirementDiagram: DiagramDefinition<RequirementModel> = {
  type: 'requirement',
  math: true,
  parse: (text, config, title) => parseRequirement(text, config, title),
  render: (model, config, options) => renderRequirement(model, config, options),
}
