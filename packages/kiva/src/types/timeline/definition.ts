/*
 * Binds the timeline parser and renderer into one definition; the model from parsing goes to
 * rendering, which alone uses the config.
 */
import type { DiagramDefinition } from '../../contract/diagramDefinition.ts'
import { parseTimeline, type TimelineModel } from './parseTimeline.ts'
import { renderTimeline } from './renderTimeline.ts'

export const timelineDiagram: DiagramDefinition<TimelineModel> = {
  type: 'timeline',
  parse: (text, _config, title) => parseTimeline(text, title),
  render: (model, config, options) => renderTimeline(model, config, options),
}
