import type { DiagramDefinition } from '../../contract/diagramDefinition.ts'
import type { EventModelingModel } from './eventModel.ts'
import { parseEventModeling } from './parseEventModeling.ts'
import { renderEventModeling } from './renderEventModeling.ts'

export const eventmodelingDiagram: DiagramDefinition<EventModelingModel> = {
  type: 'eventmodeling',
  // Data in the diagram may look like a comment, so comments must not be removed before parsing.
  keepComments: true,
  parse: (text, _config, title) => parseEventModeling(text, title),
  render: (model, _config, options) => renderEventModeling(model, options),
}
