/*
 * Draws a parsed fishbone diagram by giving `narrowestDrawing` a callback that can produce either
 * layout from the same model and options. The direction is therefore chosen there, for each call
 * of the callback.
 */
import type { RenderOptions, SvgDrawing } from '../../contract/options.ts'
import { narrowestDrawing } from '../../render/narrowestDrawing.ts'
import { drawFishbone } from './drawFishbone.ts'
import { drawIshikawaVertical } from './drawIshikawaVertical.ts'
import type { IshikawaModel } from './ishikawaModel.ts'

export function renderIshikawa(model: IshikawaModel, options: RenderOptions): SvgDrawing {
  const draw = (vertical: boolean) =>
    vertical ? drawIshikawaVertical(model, options) : drawFishbone(model, options)
  return narrowestDrawing(options, true, ({ topDown }) => draw(topDown), { mayCompact: false })
}
