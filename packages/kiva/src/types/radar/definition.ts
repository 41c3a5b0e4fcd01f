/*
 * Connects the radar parser and renderer to the common diagram interface: `parse` turns text into
 * the model that `render` draws.
 */
import type { DiagramDefinition } from '../../contract/diagramDefinition.ts'
import { parseRadar } from './parseRadar.ts'
import type { RadarModel } from './radarModel.ts'
import { renderRadar } from './renderRadar.ts'

export const radarDiagram: DiagramDefinition<RadarModel> = {
  type: 'radar',
  parse: (text, _config, title) => parseRadar(text, title),
  render: (model, config, options) => renderRadar(model, config, options),
}
