/*
 * Renders an event model by giving `narrowestDrawing` a callback that draws it vertically or
 * horizontally, depending on `topDown`. Both drawings get the same model and options, and compact
 * variants are turned off.
 */
import type { RenderOptions, SvgDrawing } from '../../contract/options.ts'
import { narrowestDrawing } from '../../render/narrowestDrawing.ts'
import { drawEventModeling } from './drawEventModeling.ts'
import { drawEventModelingVertical } from './drawEventModelingVertical.ts'
import type { EventModelingModel } from './eventModel.ts'

export function renderEventModeling(model: EventModelingModel, options: RenderOptions): SvgDrawing {
  const draw = (vertical: boolean) =>
    vertical ? drawEventModelingVertical(model, options) : drawEventModeling(model, options)
  return narrowestDrawing(options, true, ({ topDown }) => draw(topDown), { mayCompact: false })
}
