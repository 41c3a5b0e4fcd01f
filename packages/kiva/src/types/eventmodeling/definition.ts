import type { DiagramDefinition } from '../../contract/definition.ts'
import type { EventModelingModel } from './model.ts'
import { parseEventModeling } from './parseEventModeling.ts'
import { renderEventModeling } from './renderEventModeling.ts'

export const eventmodelingDiagram: DiagramDefinition<EventModelingModel> = {
  type: 'eventmodeling',
  // What looks like one may be data.
  keepComments: true,
  parse: (text, _config, title) => parseEventModeling(text, title),
  render: (model, _config, options) => renderEventModeling(model, options),
}
