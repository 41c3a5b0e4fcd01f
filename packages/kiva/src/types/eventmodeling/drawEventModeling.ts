// Draws an event model from left to right. Each swimlane is a horizontal band. It contains frames, which are the steps
// of the model.
import type { RenderOptions, SvgDrawing } from '../../contract/options.ts'
import { decodeAndEscape } from '../../drawing/escapeXml.ts'
import { BOLD_BIT, MONOSPACE_BIT } from '../../drawing/styleBits.ts'
import { createRoundCornerRoute } from '../../layout/createRoundCornerRoute.ts'
import { MIN_BOXES_FOR_SHARED_CORRIDORS } from '../../layout/findRoutes.ts'
import {
  canShareRoute,
  createBoxPorts,
  createWallsAround,
  MARKER_DISTANCE,
  maxParallelLinesInRow,
  memoizePerBox,
  PARALLEL_LINE_SPACING,
  type Rect,
} from '../../layout/routes.ts'
import { wrapLayerInSvgGroup } from '../../scene/layers.ts'
import { type LineRoutingResult, type LineToRoute, routeAround } from '../../scene/routeAround.ts'
import { formatSvgNumbers, rectElement } from '../../shapes/shapeSvgElements.ts'
import { type DrawingSettings, resolveDrawingSettings } from '../../svg/drawingSettings.ts'
import { writeTextWithHalo } from '../../svg/edgeAndTitleContrast.ts'
import { markerLength } from '../../svg/edgeMarkersAndLabels.ts'
import { buildEdgePath } from '../../svg/edgePath.ts'
import { sampleBezierCurve, segmentCrossesBox } from '../../svg/polyline.ts'
import { renderDiagramTitle, writeSvgRoot } from '../../svg/root.ts'
import { layoutBoldLabel, layoutLabel } from '../../text/layoutLabel.ts'
import type { LabelBlock } from '../../text/measuredLabel.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import type { EmBox, EmLane, EmRelation, EventModelingModel } from './eventModel.ts'
import {
  BOX_PADDING_X,
  BOX_PADDING_Y,
  createAnnotations,
  eventBoxAttrs,
  GAP_ABOVE_ANNOTATION,
  GAP_BELOW_BOX_NAME,
  GAP_BELOW_TITLE,
  splitLinesByCharCount,
  writeAnnotation,
  writeArrow,
  writeBoxBackground,
  writeTextLines,
} from './writeEventModelParts.ts'

const MIN_BOX_WIDTH = 96
const MAX_DATA_CHARS = 48
const MAX_ANNOTATION_CHARS = 80
/** A frame may start this far before the end of the previous one if they are in different lanes. */
const MAX_OVERLAP = 80
const FRAME_GAP = 16
const LANE_GAP = 8
/** Number of arrows that fit between two lanes without additional space. */
const ARROWS_PER_GAP = 3
/** Arrows aren't distributed evenly: one gap between lanes may contain this many times the average number. */
const UNEVEN_DISTRIBUTION_FACTOR = 2
/** Additional height of each lane that lets two arrows run side by side between lanes. */
const SPACE_FOR_SECOND_ARROW = 4
/** A new route may cross other curves at a flat angle, which then need new routes, too. */
const MAX_REROUTING_ATTEMPTS = 3
/** If two frames overlap on the x axis by at least this much, the arrow between them is a vertical line. */
const MIN_STRAIGHT_OVERLAP = 16
/** A curve is flat where it runs at least this many times as far sideways as up or down. */
const MIN_FLAT_RATIO = 3
/** How far an arrow may leave the area of the lanes. */
const ARROW_MARGIN = 6
const ARROW_LENGTH = markerLength('arrow_point')
const HEADING_ATTRS = ' font-weight="var(--_hw)"'

interface Band {
  lane: EmLane
  label: LabelBlock
  /** Right edge of the last frame in this lane. */
  right: number
  top: number
  height: number
}

interface Frame {
  /** Index among all frames. */
  index: number
  box: EmBox
  band: Band
  name: LabelBlock
  data: string[]
  x: number
  y: number
  w: number
  h: number
}

/** Font sizes. `dataLine` is the line height of data. */
interface TextSizes {
  name: number
  /**
   * Attributes of all names. They share one string, because JavaScript engines need less time to search the same string
   * again.
   */
  nameAttrs: string
  /** Font size of lane names, notes and specifications. */
  lane: number
  data: number
  dataLine: number
}

export function drawEventModeling(model: EventModelingModel, options: RenderOptions): SvgDrawing {
  return drawWithExtraSpace(model, options, 0) ?? drawWithExtraSpace(model, options, SPACE_FOR_SECOND_ARROW)!
}

/** Returns undefined if arrows need more space between the lanes, and `extraSpace` is 0. */
function drawWithExtraSpace(
  model: EventModelingModel,
  options: RenderOptions,
  extraSpace: number,
): SvgDrawing | undefined {
  const settings = resolveDrawingSettings(options)
  const { measurer, fontSize, padding } = settings
  const data = Math.round(0.75 * fontSize)
  const sizes = {
    name: settings.smallSize,
    nameAttrs: ` class="kiva-label" font-size="${settings.smallSize}"${HEADING_ATTRS}`,
    lane: Math.round(0.8125 * fontSize),
    data,
    dataLine: Math.round(1.4 * data),
  }
  const bands = new Map(
    model.lanes.map((lane): [EmLane, Band] => {
      const label = layoutLabel(lane.label, false, measurer, sizes.lane, 4000, BOLD_BIT)
      return [lane, { lane, label, right: -Infinity, top: 0, height: 0 }]
    }),
  )
  const frames = placeFrames(model.boxes, bands, sizes, settings)
  const gutter = [...bands.values()].reduce((max, { label }) => Math.max(max, label.width), 0) + 24
  const frameEnd = [...frames.values()].reduce((max, { x, w }) => Math.max(max, x + w), 0)
  const laneWidth = gutter + frameEnd + 12

  const extraHeight = extraLaneHeight(model, frames)
  const heading = layoutBoldLabel(model.title, measurer, fontSize, 4000)
  let bottom = padding + (heading.height > 0 ? heading.height + GAP_BELOW_TITLE : 0)
  let lanes = ''
  for (const band of bands.values()) {
    band.top = bottom + (lanes ? LANE_GAP : 0)
    band.height += 24 + extraHeight + extraSpace
    bottom = band.top + band.height
    lanes += writeBand(band, padding, laneWidth, sizes.lane)
  }
  for (const frame of frames.values()) {
    frame.x += padding + gutter
    frame.y = frame.band.top + (frame.band.height - frame.h) / 2
  }
  const firstTop = [...bands.values()][0]?.top ?? 0
  const framesRect: Rect = [padding + gutter, firstTop, padding + laneWidth, bottom]
  const writtenArrows = writeArrows(model.relations, frames, framesRect, extraSpace > 0)
  if (!writtenArrows) return undefined
  const { arrows, passing } = writtenArrows
  let boxes = ''
  for (const frame of frames.values()) boxes += writeFrame(frame, sizes)
  if (passing) {
    boxes += wrapLayerInSvgGroup('passing', passing)
    for (const frame of frames.values()) boxes += writeName(frame, sizes, true)
  }

  let contentWidth = Math.max(bands.size > 0 ? laneWidth : 0, heading.width)
  const annotationLineHeight = Math.round(1.5 * sizes.lane)
  let annotations = ''
  for (const annotation of createAnnotations(model)) {
    const name = layoutLabel(annotation.heading, false, measurer, sizes.lane, 4000, BOLD_BIT)
    const lines = splitLinesByCharCount(annotation.text, MAX_ANNOTATION_CHARS)
    const w = maxLineWidth(lines, line => measurer.width(line, sizes.lane, 0), name.width) + 2 * BOX_PADDING_X
    const h = 2 * BOX_PADDING_Y + name.height + lines.length * annotationLineHeight
    const y = bottom + (lanes || annotations ? GAP_ABOVE_ANNOTATION : 0)
    annotations += writeAnnotation(
      annotation,
      { x: padding, y, w, h },
      name,
      lines,
      sizes.lane,
      annotationLineHeight,
    )
    bottom = y + h
    contentWidth = Math.max(contentWidth, w)
  }
  const width = Math.ceil(contentWidth + 2 * padding)
  const height = Math.ceil(bottom + padding)
  const title = renderDiagramTitle(heading, width / 2, padding + heading.height / 2)
  return {
    svg: writeSvgRoot(
      'eventmodeling',
      width,
      height,
      fontSize,
      options,
      model,
      title,
      lanes,
      arrows,
      boxes,
      annotations,
    ),
    width,
    height,
    links: [],
  }
}

const maxLineWidth = (lines: readonly string[], widthOf: (line: string) => number, min: number) =>
  lines.reduce((max, line) => Math.max(max, widthOf(line)), min)

/** Returns the additional height that lanes need for the arrows between them. */
function extraLaneHeight(
  { boxes, relations, lanes }: EventModelingModel,
  frames: ReadonlyMap<EmBox, Frame>,
): number {
  if (boxes.length < MIN_BOXES_FOR_SHARED_CORRIDORS) return 0
  const idOf = (box: EmBox) => frames.get(box)!.index
  const ends = relations.map(({ source, target }) => ({ from: idOf(source), to: idOf(target) }))
  const arrows = (UNEVEN_DISTRIBUTION_FACTOR * maxParallelLinesInRow(ends, boxes.length)) / lanes.length
  return PARALLEL_LINE_SPACING * Math.max(0, Math.ceil(arrows - ARROWS_PER_GAP))
}

/**
 * Each frame starts further to the right than the previous one. Frames in different lanes may overlap on the x axis.
 */
function placeFrames(
  boxes: readonly EmBox[],
  bands: ReadonlyMap<EmLane, Band>,
  sizes: TextSizes,
  { measurer }: DrawingSettings,
): Map<EmBox, Frame> {
  const frames = new Map<EmBox, Frame>()
  let previous: Frame | undefined
  for (const box of boxes) {
    const band = bands.get(box.lane)!
    const name = layoutLabel(box.name, false, measurer, sizes.name, 4000, BOLD_BIT)
    const data = box.data ? splitLinesByCharCount(box.data, MAX_DATA_CHARS) : []
    const textWidth = maxLineWidth(data, line => measurer.width(line, sizes.data, MONOSPACE_BIT), name.width)
    const w = Math.max(MIN_BOX_WIDTH, textWidth + 2 * BOX_PADDING_X)
    const dataHeight = data.length > 0 ? GAP_BELOW_BOX_NAME + data.length * sizes.dataLine : 0
    const h = 2 * BOX_PADDING_Y + name.height + dataHeight
    let x = 0
    if (previous) {
      const minX = band.right + FRAME_GAP
      x =
        previous.band === band
          ? minX
          : Math.max(previous.x + Math.max(previous.w / 2, previous.w - MAX_OVERLAP), minX)
    }
    previous = { index: frames.size, box, band, name, data, x, y: 0, w, h }
    frames.set(box, previous)
    band.right = x + w
    band.height = Math.max(band.height, h)
  }
  return frames
}

function writeBand({ lane, label, top, height }: Band, x: number, width: number, fontSize: number): string {
  const backgroundRect = rectElement(x, top, width, height, ' fill="var(--_s)" style="rx:var(--_r)"')
  const attrs = ` class="kiva-cluster-label" font-size="${fontSize}"${HEADING_ATTRS} fill="var(--_m)"`
  const name = writeLabelText(label, x + BOX_PADDING_X + label.width / 2, top + height / 2, attrs)
  return `<g class="kiva-cluster kiva-em-lane" data-id="${decodeAndEscape(lane.label)}">${backgroundRect}${name}</g>`
}

function writeName({ name, x, y, w }: Frame, sizes: TextSizes, hasHalo = false): string {
  const [cx, cy] = [x + w / 2, y + BOX_PADDING_Y + name.height / 2]
  return hasHalo
    ? writeTextWithHalo(name, cx, cy, sizes.nameAttrs, 'var(--_bg)')
    : writeLabelText(name, cx, cy, sizes.nameAttrs)
}

function writeFrame(frame: Frame, sizes: TextSizes): string {
  const { box, name, data, x, y, w, h } = frame
  const dataAttrs = ` class="kiva-em-data" font-family="var(--_fm)" font-size="${sizes.data}"`
  const top = y + BOX_PADDING_Y
  const dataTop = top + name.height + GAP_BELOW_BOX_NAME
  const text = writeTextLines(
    data,
    x + BOX_PADDING_X,
    dataTop + sizes.dataLine / 2 + 0.35 * sizes.data,
    sizes.dataLine,
    dataAttrs,
  )
  const backgroundSvg = writeBoxBackground(box, x, y, w, h, false)
  return `<g ${eventBoxAttrs(box)}>${backgroundSvg}${writeName(frame, sizes)}${text}</g>`
}

/**
 * Writes the arrows. If frames are in the way, an arrow is routed around them. If there is no free route, or if the
 * drawing is too large to search for one, the arrow is drawn on top of the frames (`passing`). Returns undefined if
 * arrows cross at a flat angle and the lanes have no extra space yet.
 */
function writeArrows(
  relations: readonly EmRelation[],
  frames: ReadonlyMap<EmBox, Frame>,
  [left, top, right, bottom]: Rect,
  hasExtraSpace: boolean,
): { arrows: string; passing: string } | undefined {
  const boxes = [...frames.values()].map(frame => ({ id: frame.index, area: frameRect(frame) }))
  const arrows = relations.flatMap(relation => {
    const [source, target] = [frames.get(relation.source)!, frames.get(relation.target)!]
    return source === target ? [] : [{ relation, source, target, ...arrowBetween(source, target) }]
  })
  joinArrowheads(arrows)
  const portsOf = memoizePerBox((frame: Frame) =>
    createBoxPorts(frameRect(frame), frames.size >= MIN_BOXES_FOR_SHARED_CORRIDORS),
  )
  const lines = arrows.map(({ source, target, line }) => {
    return {
      from: source.index,
      to: target.index,
      route: isCurve(line) ? [line[0]!, line[1]!, ...sampleBezierCurve(line)] : line,
      ports: () => [portsOf(source), portsOf(target)] as const,
    }
  })
  const walls = createWallsAround([left, top - ARROW_MARGIN, right + ARROW_MARGIN, bottom + ARROW_MARGIN])
  const obstacles = [...boxes, ...walls.map(area => ({ id: -1, area }))]
  let routedLines = routeAround(lines, obstacles, [], [])
  for (let attempt = 0; attempt < MAX_REROUTING_ATTEMPTS; attempt++) {
    const confusing = findConfusingCurves(lines, routedLines)
    if (confusing.size === 0) break
    if (!hasExtraSpace) return undefined
    const linesToRoute = lines.map((line, index) => ({
      ...line,
      mustReroute: confusing.has(line) || routedLines[index]!.isRerouted,
    }))
    routedLines = routeAround(linesToRoute, obstacles, [], [])
  }
  const svgByLayer = { arrows: '', passing: '' }
  arrows.forEach(({ relation, line, tip, direction }, index) => {
    const { route, isRerouted, crossesBoxes } = routedLines[index]!
    const layer = crossesBoxes ? 'passing' : 'arrows'
    if (isRerouted) {
      const { d, ex, ey, edx, edy } = buildEdgePath(createRoundCornerRoute(route), undefined, 0, ARROW_LENGTH)
      svgByLayer[layer] += writeArrow(relation, d, [ex, ey], [edx, edy])
    } else svgByLayer[layer] += writeArrow(relation, arrowPath(line), tip, direction)
  })
  return svgByLayer
}

/** Returns the curves that cross a rerouted arrow at a flat angle. */
function findConfusingCurves(
  lines: readonly LineToRoute[],
  routedLines: readonly LineRoutingResult[],
): Set<LineToRoute> {
  const rerouted = lines.flatMap((line, index) => {
    const { route, isRerouted } = routedLines[index]!
    return isRerouted ? [{ ...line, route }] : []
  })
  const isConfusing = (line: LineToRoute, index: number) => {
    const { isRerouted, crossesBoxes } = routedLines[index]!
    return (
      !isRerouted &&
      !crossesBoxes &&
      isCurve(line.route) &&
      rerouted.some(other => !canShareRoute(line, other) && crossesAtFlatAngle(line.route, other.route))
    )
  }
  return new Set(lines.filter(isConfusing))
}

/** Whether a curve crosses a horizontal stretch of a route so flatly that the two lines seem to swap their targets. */
function crossesAtFlatAngle(curve: readonly number[], route: readonly number[]): boolean {
  for (let at = 0; at + 3 < curve.length; at += 2) {
    const [x, y, toX, toY] = curve.slice(at, at + 4) as [number, number, number, number]
    if (Math.abs(toX - x) < MIN_FLAT_RATIO * Math.abs(toY - y)) continue
    for (let next = 0; next + 3 < route.length; next += 2) {
      const [x1, y1, x2, y2] = route.slice(next, next + 4) as [number, number, number, number]
      const [start, end] = [Math.min(x1, x2), Math.max(x1, x2)]
      if (y1 === y2 && segmentCrossesBox(x, y, toX - x, toY - y, start, y1 - 1, end, y1 + 1)) return true
    }
  }
  return false
}

const frameRect = ({ x, y, w, h }: Frame): Rect => [x, y, x + w, y + h]

interface Arrow {
  /** Coordinates of the arrow's start and end: `[x1, y1, x2, y2]`. A curve has two control points between them. */
  line: readonly number[]
  tip: readonly [x: number, y: number]
  direction: readonly [dx: number, dy: number]
}

const isCurve = (line: readonly number[]) => line.length > 4

function arrowPath(line: readonly number[]): string {
  const [x1, y1, x2, y2, x3, y3, x4, y4] = line as [
    number,
    number,
    number,
    number,
    number,
    number,
    number,
    number,
  ]
  if (isCurve(line)) return formatSvgNumbers`M${x1},${y1}C${x2},${y2} ${x3},${y3} ${x4},${y4}`
  return x1 === x2 ? formatSvgNumbers`M${x1},${y1}V${y2}` : formatSvgNumbers`M${x1},${y1}L${x2},${y2}`
}

/** Moves the end of a curve to that of a vertical arrow if their arrowheads would partly cover each other. */
function joinArrowheads(arrows: (Arrow & { target: Frame })[]): void {
  const verticalTips = new Map<Frame, Arrow['tip']>()
  for (const { target, line, tip } of arrows)
    if (!isCurve(line) && line[0] === line[2]) verticalTips.set(target, tip)
  for (const arrow of arrows) {
    const [x, y] = verticalTips.get(arrow.target) ?? []
    const { line, tip } = arrow
    if (x === undefined || !isCurve(line) || tip[1] !== y || Math.abs(tip[0] - x) >= MARKER_DISTANCE) continue
    arrow.line = [...line.slice(0, 4), x, line[5]!, x, line[7]!]
    arrow.tip = [x, y]
  }
}

function arrowBetween(source: Frame, target: Frame): Arrow {
  const isRight = target.x >= source.x
  if (source.band === target.band) {
    const startX = isRight ? source.x + source.w : source.x
    const endX = isRight ? target.x : target.x + target.w
    const direction = endX >= startX ? 1 : -1
    const endY = target.y + target.h / 2
    const line = [startX, source.y + source.h / 2, endX - ARROW_LENGTH * direction, endY]
    return { line, tip: [endX, endY], direction: [direction, 0] }
  }
  const isDown = target.y > source.y
  const direction = isDown ? 1 : -1
  const startY = isDown ? source.y + source.h : source.y
  const tipY = isDown ? target.y : target.y + target.h
  const endY = tipY - ARROW_LENGTH * direction
  const [from, to] = [Math.max(source.x, target.x), Math.min(source.x + source.w, target.x + target.w)]
  if (to - from >= MIN_STRAIGHT_OVERLAP) {
    const x = (from + to) / 2
    return { line: [x, startY, x, endY], tip: [x, tipY], direction: [0, direction] }
  }
  const [insetStart, insetEnd] = [Math.min(24, source.w / 4), Math.min(24, target.w / 4)]
  const goesRight = target.x > source.x
  const startX = goesRight ? source.x + source.w - insetStart : source.x + insetStart
  const endX = goesRight ? target.x + insetEnd : target.x + target.w - insetEnd
  const middle = (startY + endY) / 2
  const line = [startX, startY, startX, middle, endX, middle, endX, endY]
  return { line, tip: [endX, tipY], direction: [0, direction] }
}
