// Draws the axes of a Wardley map, with the stages of evolution below them.
import type { DiagramConfig } from '../../contract/options.ts'
import { clampToRange, readConfigSection, readConfigValue } from '../../reading/config.ts'
import { formatSvgNumbers } from '../../shapes/shapeSvgElements.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import type { WardleyMapCanvas } from './mapCanvas.ts'
import type { WardleyModel } from './wardleyModel.ts'

/**
 * Draws the map's frame in one pass from left to right: each stage starts where the previous one
 * ended, and its name is centred below it. Texts are reserved in `canvas.occupiedAreas` and the
 * axes in `canvas.lines`, which later drawing on the same canvas can consult. The caption below
 * the map is placed only after all stage names, because their heights push it down.
 */
const DEFAULT_STAGES = ['Genesis', 'Custom Built', 'Product', 'Commodity']
const STAGE_GAP = 8
const CAPTION_GAP = 6
const VISIBILITY_X = -16

/** `bottom` is the y coordinate of the lower end of the captions. */
export function drawMapFrame(
  { axes }: WardleyModel,
  config: DiagramConfig,
  canvas: WardleyMapCanvas,
): { svg: string; bottom: number } {
  const { width, height, labelSize } = canvas
  const names = axes.stages ?? DEFAULT_STAGES
  // A list of the wrong length is ignored as a whole, so indexing it by stage below can't run past
  // its end.
  const boundaries = axes.stageBoundaries?.length === names.length ? axes.stageBoundaries : undefined
  let lines = ''
  let stages = ''
  let start = 0
  let axisBottom = height
  for (const [index, name] of names.entries()) {
    const end = boundaries ? clampToRange(boundaries[index]!, 0, 1) : (index + 1) / names.length
    if (index > 0)
      lines += `<path class="kiva-wardley-stage" d="${formatSvgNumbers`M${start * width},0V${height}`}" stroke="var(--_b)" stroke-dasharray="4 4"/>`
    // Names get the stage's width less 12 pixels, but at least 48. A quarter of an 800 pixel map
    // gives 188. `Math.abs` matters when boundaries aren't in ascending order and `end` is left of
    // `start`.
    const label = canvas.layoutText(name, labelSize, Math.max(48, Math.abs(end - start) * width - 12))
    const top = height + STAGE_GAP
    const attrs = ` class="kiva-wardley-stage-label" font-size="${labelSize}" fill="var(--_m)"`
    const [x, y] = [((start + end) / 2) * width, top + label.height / 2]
    canvas.occupiedAreas.add(x, y, label.width, label.height)
    stages += canvas.centeredTextToSvg(label, x, y, attrs)
    // With a height of 400 and names 16 and 32 high, this ends at 440. The caption then starts at
    // 446.
    axisBottom = Math.max(axisBottom, top + label.height)
    start = end
  }
  // Only the boolean true turns the grid on; a string such as "true" doesn't.
  if (readConfigValue(readConfigSection(config, 'wardley-beta'), 'showGrid') === true)
    for (const part of [1 / 4, 2 / 4, 3 / 4]) {
      const data = formatSvgNumbers`M${width * part},0V${height}M0,${height * part}H${width}`
      lines += `<path class="kiva-wardley-grid" d="${data}" stroke="var(--_b)" stroke-dasharray="2 6"/>`
    }
  canvas.lines.push([0, 0, 0, height, width, height])
  lines += `<path class="kiva-wardley-axis" d="${formatSvgNumbers`M0,0V${height}H${width}`}" stroke="var(--_l)"/>`

  const captionAttrs = ` class="kiva-wardley-axis-label" font-size="${labelSize}" font-weight="var(--_hw)"`
  const evolution = canvas.layoutText('Evolution', labelSize)
  const visibility = canvas.layoutText('Visibility', labelSize)
  const captionTop = axisBottom + CAPTION_GAP
  const rotatedCaptionAttrs = `${captionAttrs} transform="${formatSvgNumbers`rotate(-90 ${VISIBILITY_X} ${height / 2})`}"`
  canvas.occupiedAreas.add(VISIBILITY_X, height / 2, visibility.height, visibility.width)
  // Just the left edge reaches outside the map. The zeros are the map's own corner, so they add
  // nothing.
  canvas.extendDrawingBounds(VISIBILITY_X - visibility.height / 2, 0, 0, 0)
  const captions =
    canvas.centeredTextToSvg(evolution, width / 2, captionTop + evolution.height / 2, captionAttrs) +
    writeLabelText(visibility, VISIBILITY_X, height / 2, rotatedCaptionAttrs)
  return {
    svg: `<g class="kiva-wardley-frame" fill="none">${lines}</g>${stages}${captions}`,
    bottom: captionTop + evolution.height,
  }
}
