/*
 * Connects the parser of user journeys to their two drawings. The parsed model goes to either the
 * horizontal or the vertical drawing, depending on the `topDown` value that `narrowestDrawing`
 * passes to the callback.
 */
import type { DiagramDefinition } from '../../contract/diagramDefinition.ts'
import { narrowestDrawing } from '../../render/narrowestDrawing.ts'
import { drawJourney } from './drawJourney.ts'
import { drawJourneyVertical } from './drawJourneyVertical.ts'
import { type JourneyModel, parseJourney } from './parseJourney.ts'

export const journeyDiagram: DiagramDefinition<JourneyModel> = {
  type: 'journey',
  parse: (text, _config, title) => parseJourney(text, title),
  render: (model, _config, options) =>
    narrowestDrawing(
      options,
      true,
      ({ topDown }) => (topDown ? drawJourneyVertical : drawJourney)(model, options),
      { mayCompact: false },
    ),
}
