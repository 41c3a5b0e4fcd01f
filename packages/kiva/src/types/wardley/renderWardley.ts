// Draws a wardley map: components by how far they have evolved, and by how near they are to who needs them.
import type { DiagramConfig, Drawing, RenderOptions } from '../../contract/options.ts'
import { clampToRange, configNumberWithin, configSection } from '../../reading/config.ts'
import { fitByShrinking } from '../../render/fitByShrinking.ts'
import { path } from '../../shapes/outlines.ts'
import { drawingBasics } from '../../svg/basics.ts'
import { writeSvgRoot, writeTitle } from '../../svg/root.ts'
import { layoutBoldLabel } from '../../text/layoutLabel.ts'
import { drawFrame } from './drawFrame.ts'
import { drawLinks, drawTrends } from './drawLinks.ts'
import { drawNode, drawPipelines } from './drawNodes.ts'
import { drawAccelerator, drawAnnotationList, drawAnnotationMarks, drawNotes } from './drawRemarks.ts'
import { MapCanvas } from './mapCanvas.ts'
import type { WardleyModel } from './model.ts'
import { takeFixedPlaces } from './nodeNames.ts'
import { placeNodes } from './placeNodes.ts'

/** What the axes and their captions take of the size that is asked for. */
const MARGIN = 96
const LEAST_WIDTH = 160
const TITLE_GAP = 12

export function renderWardley(model: WardleyModel, config: DiagramConfig, options: RenderOptions): Drawing {
  const section = configSection(config, 'wardley-beta')
  const sizeOf = (key: 'width' | 'height', fallback: number) => {
    const wanted = model.size?.[key] ?? configNumberWithin(section, key, fallback, 1, 1_000_000)
    return clampToRange(wanted, 200, 10_000) - MARGIN
  }
  const [fullWidth, fullHeight] = [sizeOf('width', 900), sizeOf('height', 600)]
  return fitByShrinking(options, fullWidth, Math.min(LEAST_WIDTH, fullWidth), (width, compact) => {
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
): Drawing {
  const basics = drawingBasics(options)
  const { measurer, fontSize, padding } = basics
  const canvas = new MapCanvas(mapWidth, mapHeight, compact, basics, options)
  const frame = drawFrame(model, config, canvas)
  const nodes = placeNodes(model, canvas)
  const pipelines = drawPipelines(model, nodes, canvas)
  takeFixedPlaces(nodes.values(), canvas)
  const marks = drawAnnotationMarks(model, canvas)
  const notes = drawNotes(model, canvas)
  const all = [...nodes.values()]
  const links = drawLinks(model, nodes, canvas)
  const trends = drawTrends(model, nodes, canvas)
  // Names in pipelines have the fewest places to choose from.
  const drawn = new Map(
    [...all.filter(({ node }) => node.inPipeline), ...all.filter(({ node }) => !node.inPipeline)].map(
      each => [each, drawNode(each, canvas)],
    ),
  )
  const body = [
    frame.svg,
    pipelines,
    links,
    trends,
    ...all.map(each => drawn.get(each)!),
    marks,
    drawAnnotationList(model, frame.bottom, canvas),
    notes,
    ...model.accelerators.map(each => drawAccelerator(each, 'accelerator', canvas)),
    ...model.deaccelerators.map(each => drawAccelerator(each, 'deaccelerator', canvas)),
  ].join('')

  const heading = layoutBoldLabel(model.title, measurer, fontSize, compact ? Math.max(80, mapWidth) : 4000)
  const band = heading.height > 0 ? heading.height + TITLE_GAP : 0
  canvas.cover((mapWidth - heading.width) / 2, 0, (mapWidth + heading.width) / 2, 0)
  const { left, top, right, bottom } = canvas.bounds
  const width = Math.ceil(right - left + 2 * padding)
  const height = Math.ceil(bottom - top + band + 2 * padding)
  const [dx, dy] = [padding - left, padding + band - top]
  const content =
    writeTitle(heading, dx + mapWidth / 2, padding + heading.height / 2) +
    `<g transform="${path`translate(${dx},${dy})`}">${body}</g>`
  return {
    svg: writeSvgRoot('wardley', width, height, fontSize, options, model, content),
    width,
    height,
    links: [],
  }
}
