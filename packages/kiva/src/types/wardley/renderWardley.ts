// Draws a Wardley map. Components are further right the more they have evolved, and further up the more visible they
// are to users.
import type { DiagramConfig, RenderOptions, SvgDrawing } from '../../contract/options.ts'
import { clampToRange, readConfigNumberInRange, readConfigSection } from '../../reading/config.ts'
import { fitByShrinking } from '../../render/fitByShrinking.ts'
import { formatSvgNumbers } from '../../shapes/shapeSvgElements.ts'
import { resolveDrawingSettings } from '../../svg/drawingSettings.ts'
import { renderDiagramTitle, writeSvgRoot } from '../../svg/root.ts'
import { layoutBoldLabel } from '../../text/layoutLabel.ts'
import {
  annotationNumbersToSvg,
  drawAccelerator,
  drawAnnotationList,
  wardleyNotesToSvg,
} from './drawAnnotations.ts'
import { drawLinks, drawTrends } from './drawLinks.ts'
import { drawMapFrame } from './drawMapFrame.ts'
import { drawPipelines, wardleyNodeToSvg } from './drawNodes.ts'
import { WardleyMapCanvas } from './mapCanvas.ts'
import { placeWardleyNodes } from './placeWardleyNodes.ts'
import type { WardleyModel } from './wardleyModel.ts'
import { markNodeAreasAsOccupied } from './writeNodeName.ts'

/** The part of the configured width and height that is reserved for axes and captions. */
const MARGIN = 96
/**
 * The lower limit for shrinking, in map units without margins. `renderWardley` passes the smaller
 * of this and the full width, because a map can start out narrower: a configured width of 200
 * leaves 104.
 */
const MIN_WIDTH = 160
const TITLE_GAP = 12

export function renderWardley(
  model: WardleyModel,
  config: DiagramConfig,
  options: RenderOptions,
): SvgDrawing {
  const section = readConfigSection(config, 'wardley-beta')
  // A size in the text wins over the configuration. Both are clamped to 200–10,000 before the
  // margin is subtracted, so the result can't be zero or negative: `size [300, 400]` gives a map
  // of 204 × 304, and the defaults give 804 × 504.
  const sizeOf = (key: 'width' | 'height', fallback: number) => {
    const configuredSize = model.size?.[key] ?? readConfigNumberInRange(section, key, fallback, 1, 1_000_000)
    return clampToRange(configuredSize, 200, 10_000) - MARGIN
  }
  const [fullWidth, fullHeight] = [sizeOf('width', 900), sizeOf('height', 600)]
  return fitByShrinking(options, fullWidth, Math.min(MIN_WIDTH, fullWidth), (width, compact) => {
    // The height shrinks with the width, but keeps at least 75 % so that rows don't run together.
    // At half of 804 the factor is 0.75, not 0.5, which turns 504 into 378.
    const height = fullHeight * Math.max(0.75, width / fullWidth)
    return drawWardley(model, config, options, width, height, compact)
  })
}

function drawWardley(
  model: WardleyModel,
  config: DiagramConfig,
  options: RenderOptions,
  mapWidth: number,
  mapHeight: number,
  compact: boolean,
): SvgDrawing {
  const settings = resolveDrawingSettings(options)
  const { measurer, fontSize, padding } = settings
  const canvas = new WardleyMapCanvas(mapWidth, mapHeight, compact, settings, options)
  const frame = drawMapFrame(model, config, canvas)
  const nodes = placeWardleyNodes(model, canvas)
  const pipelines = drawPipelines(model, nodes, canvas)
  // This can move an anchor up by changing its `y`, so links and names, which are computed from
  // the placed nodes, have to come later.
  markNodeAreasAsOccupied(nodes.values(), canvas)
  const marks = annotationNumbersToSvg(model, canvas)
  const notes = wardleyNotesToSvg(model, canvas)
  const accelerators = [
    ...model.accelerators.map(each => drawAccelerator(each, 'accelerator', canvas)),
    ...model.deaccelerators.map(each => drawAccelerator(each, 'deaccelerator', canvas)),
  ]
  const all = [...nodes.values()]
  // Links and trends come before the names, because the search for a name position asks the canvas
  // whether a line crosses the text.
  const links = drawLinks(model, nodes, canvas)
  const trends = drawTrends(model, nodes, canvas)
  const annotationList = drawAnnotationList(model, frame.bottom, canvas)
  // Names in pipelines are placed first, because they have the fewest possible positions.
  const svgByNode = new Map(
    [...all.filter(({ node }) => node.inPipeline), ...all.filter(({ node }) => !node.inPipeline)].map(
      each => [each, wardleyNodeToSvg(each, canvas)],
    ),
  )
  // The order here decides what is painted on top, and differs from the order of placement above.
  // Looking up each node in `svgByNode` restores the order of the model.
  const body = [
    frame.svg,
    pipelines,
    links,
    trends,
    ...all.map(each => svgByNode.get(each)!),
    marks,
    annotationList,
    notes,
    ...accelerators,
  ].join('')

  const heading = layoutBoldLabel(model.title, measurer, fontSize, compact ? Math.max(80, mapWidth) : 4000)
  const titleHeight = heading.height > 0 ? heading.height + TITLE_GAP : 0
  // A title that is wider than the map widens the drawing on both sides instead of being cut off.
  // For a map of 204 and a title of 300, the bounds reach from -48 to 252.
  canvas.extendDrawingBounds((mapWidth - heading.width) / 2, 0, (mapWidth + heading.width) / 2, 0)
  const { left, top, right, bottom } = canvas.bounds
  const width = Math.ceil(right - left + 2 * padding)
  const height = Math.ceil(bottom - top + titleHeight + 2 * padding)
  // Moves the top left corner of the bounds to the padding, below the title. If `left` is -48 and
  // the padding is 10, `dx` is 58.
  const [dx, dy] = [padding - left, padding + titleHeight - top]
  const content =
    renderDiagramTitle(heading, dx + mapWidth / 2, padding + heading.height / 2) +
    `<g transform="${formatSvgNumbers`translate(${dx},${dy})`}">${body}</g>`
  return {
    svg: writeSvgRoot('wardley', width, height, fontSize, options, model, content),
    width,
    height,
    links: [],
  }
}
