// Frames from left to right, each in the band of its lane.
import type { Drawing, RenderOptions } from '../../contract/options.ts'
import { decodeAndEscape } from '../../drawing/escape.ts'
import { BOLD, MONOSPACE } from '../../drawing/styleBits.ts'
import { routeAlong } from '../../layout/easeCorners.ts'
import { MANY_BOXES } from '../../layout/wayFinder.ts'
import { type Area, doorsAround, mostPassing, shared, TRACK, wallsAround } from '../../layout/ways.ts'
import { writeLayer } from '../../scene/layers.ts'
import { leadAround } from '../../scene/leadAround.ts'
import { path, rectAt } from '../../shapes/outlines.ts'
import { type Basics, drawingBasics } from '../../svg/basics.ts'
import { buildEdgePath } from '../../svg/edgePath.ts'
import { markerLength } from '../../svg/edges.ts'
import { pointsOfCurve } from '../../svg/polyline.ts'
import { writeTextWithHalo } from '../../svg/regions.ts'
import { writeSvgRoot, writeTitle } from '../../svg/root.ts'
import type { LabelBlock } from '../../text/label.ts'
import { layoutBoldLabel, layoutLabel } from '../../text/layoutLabel.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import type { EmBox, EmLane, EmRelation, EventModelingModel } from './model.ts'
import {
  boxAttrs,
  DATA_GAP,
  INSET_X,
  INSET_Y,
  SIDE_GAP,
  sideBoxesOf,
  splitLinesByCharCount,
  TITLE_GAP,
  writeArrow,
  writeBoxGround,
  writeSideBox,
  writeTextLines,
} from './writeParts.ts'

/**
 * Names shorter than this still get a box of this width. For two such frames in neighbouring lanes
 * the second starts at 48, half the width, and the 48 they share leave room for a straight arrow.
 */
const LEAST_BOX = 96
/**
 * Data is broken by counting characters, whatever the font size. The width of the box is measured
 * from the resulting lines afterwards.
 */
const DATA_CHARS = 48
const SIDE_CHARS = 80
/** How far a frame may reach over the one before it, when that is in another lane. */
const OVERLAP = 80
const FRAME_GAP = 16
const LANE_GAP = 8
/** So many arrows have room between two lanes, */
const ARROWS_BETWEEN = 3
/** and so many more than on the average run between some. */
const ARROWS_UNEVENLY = 2
/**
 * Two frames must share at least this much of the x axis for a straight vertical arrow between
 * their lanes. With less in common, the arrow becomes a curve.
 */
const STRAIGHT = 16
/** So far beyond its lane an arrow may run. */
const EDGE = 6
/**
 * Lines end this far before the frame they lead to, and the arrowhead covers the rest up to the
 * tip.
 */
const ARROW = markerLength('arrow_point')
const HEADING = ' font-weight="var(--_hw)"'

interface Band {
  lane: EmLane
  label: LabelBlock
  /** Of its last frame. */
  right: number
  /**
   * Top and height are only final once the loop over the bands in drawEventModeling has run. Until
   * then the top is 0.
   */
  top: number
  /**
   * First the height of the tallest frame in the lane, as placeFrames finds it. The space around
   * the frames is added later.
   */
  height: number
}

interface Frame {
  /** Its place among all. */
  id: number
  box: EmBox
  band: Band
  name: LabelBlock
  data: string[]
  /**
   * Counted from the right end of the gutter until drawEventModeling adds padding and gutter.
   */
  x: number
  /**
   * Stays 0 until the bands have their tops, since a frame is centred in its band.
   */
  y: number
  w: number
  h: number
}

interface Sizes {
  name: number
  /** Of all names, since engines look through a text in less time if they know it. */
  nameAttrs: string
  /** Of lane names, notes and specifications. */
  lane: number
  data: number
  dataLine: number
}

export function drawEventModeling(model: EventModelingModel, options: RenderOptions): Drawing {
  const basics = drawingBasics(options)
  const { measurer, fontSize, padding } = basics
  const data = Math.round(0.75 * fontSize)
  const sizes = {
    name: basics.smallSize,
    nameAttrs: ` class="kiva-label" font-size="${basics.smallSize}"${HEADING}`,
    lane: Math.round(0.8125 * fontSize),
    data,
    dataLine: Math.round(1.4 * data),
  }
  // The map keeps the order of model.lanes, and the bands are stacked in that order. A right end
  // of -Infinity means that the first frame of a lane isn't held back by its own lane.
  const bands = new Map(
    model.lanes.map((lane): [EmLane, Band] => {
      const label = layoutLabel(lane.label, false, measurer, sizes.lane, 4000, BOLD)
      return [lane, { lane, label, right: -Infinity, top: 0, height: 0 }]
    }),
  )
  const frames = placeFrames(model.boxes, bands, sizes, basics)
  // The lane names stand in a column left of all frames. It is as wide as the longest name plus
  // 24, so no frame can cover a name.
  const gutter = [...bands.values()].reduce((most, { label }) => Math.max(most, label.width), 0) + 24
  const frameEnd = [...frames.values()].reduce((most, { x, w }) => Math.max(most, x + w), 0)
  const laneWidth = gutter + frameEnd + 12

  // Needs the ids that placeFrames gave out, and must come before the bands get their heights
  // because each of them grows by this room.
  const room = roomBetween(model, frames)
  const heading = layoutBoldLabel(model.title, measurer, fontSize, 4000)
  let bottom = padding + (heading.height > 0 ? heading.height + TITLE_GAP : 0)
  let lanes = ''
  for (const band of bands.values()) {
    // The string is still empty for the first band only, so the gap comes between lanes and not
    // above the first.
    band.top = bottom + (lanes ? LANE_GAP : 0)
    // Adds to the height of the tallest frame, which is therefore left with at least 12 above and
    // below it.
    band.height += 24 + room
    bottom = band.top + band.height
    lanes += writeBand(band, padding, laneWidth, sizes.lane)
  }
  // From here on the frames have their final coordinates. The arrows and boxes are computed from
  // them, so neither may be written earlier.
  for (const frame of frames.values()) {
    frame.x += padding + gutter
    frame.y = frame.band.top + (frame.band.height - frame.h) / 2
  }
  const firstTop = [...bands.values()][0]?.top ?? 0
  const field: Area = [padding + gutter, firstTop, padding + laneWidth, bottom]
  const { arrows, passing } = writeArrows(model.relations, frames, field)
  let boxes = ''
  for (const frame of frames.values()) boxes += writeFrame(frame, sizes)
  // Arrows that pass above the frames are written after them and could cross their names. The
  // names are therefore written once more on top, with a halo that keeps them readable.
  if (passing) {
    boxes += writeLayer('passing', passing)
    for (const frame of frames.values()) boxes += writeName(frame, sizes, true)
  }

  // Without lanes, laneWidth would still be 24 + 0 + 12 = 36 for an empty gutter, so it doesn't
  // count for a model that has only notes or specifications.
  let widest = Math.max(bands.size > 0 ? laneWidth : 0, heading.width)
  const sideLine = Math.round(1.5 * sizes.lane)
  let sides = ''
  for (const side of sideBoxesOf(model)) {
    const name = layoutLabel(side.heading, false, measurer, sizes.lane, 4000, BOLD)
    const lines = splitLinesByCharCount(side.text, SIDE_CHARS)
    const w = widestOf(lines, line => measurer.width(line, sizes.lane, 0), name.width) + 2 * INSET_X
    const h = 2 * INSET_Y + name.height + lines.length * sideLine
    // The gap is left out if nothing but a title can stand above, so that a single note starts
    // right at the padding.
    const y = bottom + (lanes || sides ? SIDE_GAP : 0)
    sides += writeSideBox(side, { x: padding, y, w, h }, name, lines, sizes.lane, sideLine)
    bottom = y + h
    widest = Math.max(widest, w)
  }
  const width = Math.ceil(widest + 2 * padding)
  const height = Math.ceil(bottom + padding)
  const title = writeTitle(heading, width / 2, padding + heading.height / 2)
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
      sides,
    ),
    width,
    height,
    links: [],
  }
}

const widestOf = (lines: readonly string[], widthOf: (line: string) => number, least: number) =>
  lines.reduce((most, line) => Math.max(most, widthOf(line)), least)

/** What lanes need beyond their usual gaps for the arrows that run between them. */
function roomBetween(
  { boxes, relations, lanes }: EventModelingModel,
  frames: ReadonlyMap<EmBox, Frame>,
): number {
  // With few frames the usual gaps are enough, and counting the arrows is skipped.
  if (boxes.length < MANY_BOXES) return 0
  const idOf = (box: EmBox) => frames.get(box)!.id
  const ends = relations.map(({ source, target }) => ({ from: idOf(source), to: idOf(target) }))
  // Takes twice the average per lane, as arrows are spread unevenly. If at most 12 arrows pass one
  // place and there are 3 lanes, that is 2 * 12 / 3 = 8. Three of them fit anyway, so each lane
  // grows by 5 tracks.
  const arrows = (ARROWS_UNEVENLY * mostPassing(ends, boxes.length)) / lanes.length
  return TRACK * Math.max(0, Math.ceil(arrows - ARROWS_BETWEEN))
}

/** Each begins after the one before it, though it may reach over one in another lane. */
function placeFrames(
  boxes: readonly EmBox[],
  bands: ReadonlyMap<EmLane, Band>,
  sizes: Sizes,
  { measurer }: Basics,
): Map<EmBox, Frame> {
  const frames = new Map<EmBox, Frame>()
  let before: Frame | undefined
  for (const box of boxes) {
    const band = bands.get(box.lane)!
    const name = layoutLabel(box.name, false, measurer, sizes.name, 4000, BOLD)
    const data = box.data ? splitLinesByCharCount(box.data, DATA_CHARS) : []
    const textWidth = widestOf(data, line => measurer.width(line, sizes.data, MONOSPACE), name.width)
    const w = Math.max(LEAST_BOX, textWidth + 2 * INSET_X)
    const dataHeight = data.length > 0 ? DATA_GAP + data.length * sizes.dataLine : 0
    const h = 2 * INSET_Y + name.height + dataHeight
    let x = 0
    if (before) {
      const free = band.right + FRAME_GAP
      // In the same lane the frame starts 16 after the last one. In another lane it may start
      // earlier, but never before the middle of its predecessor: after a frame of width 200 at 0
      // it starts at max(100, 120) = 120, after one of width 96 at max(48, 16) = 48. The end of
      // its own lane still counts.
      x = before.band === band ? free : Math.max(before.x + Math.max(before.w / 2, before.w - OVERLAP), free)
    }
    // Ids run from 0 in the order of the model. The routing names the ends of arrows by them, and
    // -1 remains free for walls.
    before = { id: frames.size, box, band, name, data, x, y: 0, w, h }
    frames.set(box, before)
    // Needs no maximum, since a frame never starts before the right end of its own lane.
    band.right = x + w
    band.height = Math.max(band.height, h)
  }
  return frames
}

function writeBand({ lane, label, top, height }: Band, x: number, width: number, size: number): string {
  const ground = rectAt(x, top, width, height, ' fill="var(--_s)" style="rx:var(--_r)"')
  const attrs = ` class="kiva-cluster-label" font-size="${size}"${HEADING} fill="var(--_m)"`
  const name = writeLabelText(label, x + INSET_X + label.width / 2, top + height / 2, attrs)
  return `<g class="kiva-cluster kiva-em-lane" data-id="${decodeAndEscape(lane.label)}">${ground}${name}</g>`
}

function writeName({ name, x, y, w }: Frame, sizes: Sizes, hasHalo = false): string {
  // Both ways of writing use the same middle, so the name with the halo lies exactly over the
  // first one.
  const [cx, cy] = [x + w / 2, y + INSET_Y + name.height / 2]
  return hasHalo
    ? writeTextWithHalo(name, cx, cy, sizes.nameAttrs, 'var(--_bg)')
    : writeLabelText(name, cx, cy, sizes.nameAttrs)
}

function writeFrame(frame: Frame, sizes: Sizes): string {
  const { box, name, data, x, y, w, h } = frame
  const dataAttrs = ` class="kiva-em-data" font-family="var(--_fm)" font-size="${sizes.data}"`
  const top = y + INSET_Y
  const dataTop = top + name.height + DATA_GAP
  const text = writeTextLines(
    data,
    x + INSET_X,
    dataTop + sizes.dataLine / 2 + 0.35 * sizes.data,
    sizes.dataLine,
    dataAttrs,
  )
  const ground = writeBoxGround(box, x, y, w, h, false)
  return `<g ${boxAttrs(box)}>${ground}${writeName(frame, sizes)}${text}</g>`
}

/**
 * Those that would run behind other frames lead around them, hardly beyond the field in which all frames stand. Where
 * there are too many for that, they pass above the frames.
 */
function writeArrows(
  relations: readonly EmRelation[],
  frames: ReadonlyMap<EmBox, Frame>,
  [left, top, right, bottom]: Area,
): { arrows: string; passing: string } {
  const boxes = [...frames.values()].map(frame => ({ id: frame.id, area: areaOf(frame) }))
  // A frame may name itself as its source. Such a relation stays in the model but gets no arrow.
  const arrows = relations.flatMap(relation => {
    const [source, target] = [frames.get(relation.source)!, frames.get(relation.target)!]
    return source === target ? [] : [{ relation, source, target, ...arrowBetween(source, target) }]
  })
  const doorsOf = shared((frame: Frame) => doorsAround(areaOf(frame), frames.size >= MANY_BOXES))
  // Routes are first proposed as plain lines or curves. What comes back has one entry for each
  // arrow in the same order, which the loop below relies on when it reads them by index.
  const led = leadAround(
    arrows.map(({ source, target, line }) => {
      return {
        from: source.id,
        to: target.id,
        route: isCurve(line) ? [line[0]!, line[1]!, ...pointsOfCurve(line)] : line,
        doors: () => [doorsOf(source), doorsOf(target)] as const,
      }
    }),
    [
      ...boxes,
      ...wallsAround([left, top - EDGE, right + EDGE, bottom + EDGE]).map(area => ({ id: -1, area })),
    ],
    [],
    [],
  )
  const written = { arrows: '', passing: '' }
  // An arrow that had to be led elsewhere gets a new path, tip and direction from its route. The
  // others keep the exact line of arrowBetween, so a curve stays a real curve instead of the
  // points that stood for it.
  arrows.forEach(({ relation, line, tip, direction }, index) => {
    const { route, isLed, isPassing } = led[index]!
    const layer = isPassing ? 'passing' : 'arrows'
    if (isLed) {
      const { d, ex, ey, edx, edy } = buildEdgePath(routeAlong(route), undefined, 0, ARROW)
      written[layer] += writeArrow(relation, d, [ex, ey], [edx, edy])
    } else written[layer] += writeArrow(relation, pathOf(line), tip, direction)
  })
  return written
}

/**
 * Left, top, right and bottom, not width and height.
 */
const areaOf = ({ x, y, w, h }: Frame): Area => [x, y, x + w, y + h]

interface Arrow {
  /** Its two ends, and between them two more points if it is a curve. */
  line: readonly number[]
  tip: readonly [x: number, y: number]
  /**
   * Points the way the arrow travels at its tip, one unit along one axis.
   */
  direction: readonly [dx: number, dy: number]
}

/**
 * A straight line has 4 numbers, a curve 8.
 */
const isCurve = (line: readonly number[]) => line.length > 4

function pathOf(line: readonly number[]): string {
  // The last four are undefined for a straight line, whatever the type says. They may only be read
  // after isCurve.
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
  if (isCurve(line)) return path`M${x1},${y1}C${x2},${y2} ${x3},${y3} ${x4},${y4}`
  return x1 === x2 ? path`M${x1},${y1}V${y2}` : path`M${x1},${y1}L${x2},${y2}`
}

/**
 * Within a lane the arrow joins the facing sides at half height. Between lanes it joins bottom and
 * top, straight if the frames share enough of the x axis and curved otherwise. The frames must
 * already have their final places.
 */
function arrowBetween(source: Frame, target: Frame): Arrow {
  const isRight = target.x >= source.x
  if (source.band === target.band) {
    const startX = isRight ? source.x + source.w : source.x
    const endX = isRight ? target.x : target.x + target.w
    const direction = endX >= startX ? 1 : -1
    const endY = target.y + target.h / 2
    const line = [startX, source.y + source.h / 2, endX - ARROW * direction, endY]
    return { line, tip: [endX, endY], direction: [direction, 0] }
  }
  const isDown = target.y > source.y
  const direction = isDown ? 1 : -1
  const startY = isDown ? source.y + source.h : source.y
  const tipY = isDown ? target.y : target.y + target.h
  const endY = tipY - ARROW * direction
  // The part of the x axis that both frames cover. For frames from 0 to 96 and from 48 to 144 it
  // runs from 48 to 96, so the arrow is straight at x = 72. It is negative if there is a gap
  // between them.
  const [from, to] = [Math.max(source.x, target.x), Math.min(source.x + source.w, target.x + target.w)]
  if (to - from >= STRAIGHT) {
    const x = (from + to) / 2
    return { line: [x, startY, x, endY], tip: [x, tipY], direction: [0, direction] }
  }
  const [insetStart, insetEnd] = [Math.min(24, source.w / 4), Math.min(24, target.w / 4)]
  // The ends lie near the corners that face each other, which keeps the curve short. From a frame
  // at 0 to 96 to one at 112 to 208, it starts at 72 and ends at 136.
  const goesRight = target.x > source.x
  const startX = goesRight ? source.x + source.w - insetStart : source.x + insetStart
  const endX = goesRight ? target.x + insetEnd : target.x + target.w - insetEnd
  // Both control points lie at half the height, one above or below each end, so the curve leaves
  // and arrives vertically and the arrowhead fits its direction.
  const middle = (startY + endY) / 2
  const line = [startX, startY, startX, middle, endX, middle, endX, endY]
  return { line, tip: [endX, tipY], direction: [0, direction] }
}
