// Draws a flowchart. If it is wider than the available space, draws it again: first more compact, then from top to
// bottom.
import type { DiagramConfig, RenderOptions, SvgDrawing } from '../../contract/options.ts'
import { narrowestDrawing } from '../../render/narrowestDrawing.ts'
import { drawFlowchart } from './drawFlowchart.ts'
import type { FlowchartModel } from './flowchartModel.ts'
import type { LayoutStrategy } from './layoutStrategy.ts'

export function renderFlowchart(
  model: FlowchartModel,
  config: DiagramConfig,
  options: RenderOptions,
  strategy?: LayoutStrategy,
): SvgDrawing {
  const isHorizontal = model.direction === 'LR' || model.direction === 'RL'
  return narrowestDrawing(options, isHorizontal, variant =>
    drawFlowchart(model, config, options, strategy, variant),
  )
}
