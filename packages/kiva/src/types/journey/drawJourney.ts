// Draws a user journey from left to right: the tasks in boxes, and below them a chart of their scores.
import type { RenderOptions, SvgDrawing } from '../../contract/options.ts'
import { seriesColor } from '../../drawing/colors.ts'
import { decodeAndEscape } from '../../drawing/escapeXml.ts'
import { BOLD_BIT } from '../../drawing/styleBits.ts'
import { clampToRange } from '../../reading/config.ts'
import { formatSvgNumbers, rectElement, unfilledPathElement } from '../../shapes/shapeSvgElements.ts'
import { resolveDrawingSettings } from '../../svg/drawingSettings.ts'
import { widestLabelWidth } from '../../svg/legend.ts'
import { renderDiagramTitle, writeSvgRoot } from '../../svg/root.ts'
import { layoutWrappedLabel } from '../../text/fitTextToWidth.ts'
import { layoutLiteralLabel } from '../../text/layoutLabel.ts'
import type { LabelBlock } from '../../text/measuredLabel.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import { drawJourneyFace, JOURNEY_FACE_RADIUS } from './drawJourneyFace.ts'
import { layoutActorLegend, renderActorLegend } from './legend.ts'
import { type JourneyModel, type JourneyTask, journeyActors } from './parseJourney.ts'

const DEFAULT_LABEL_WIDTH = 124
const MAX_LABEL_WIDTH = 200
const BOX_GAP = 12
/** Space on the left for the numbers of the chart. */
const SCALE_WIDTH = 24
const TITLE_GAP = 16
const BOX_PADDING = 8
const PEOPLE_HEIGHT = 16
const SCORE_STEP = 26
/**
 * From top to bottom, as the chart shows them.
 */
const SCORES = [5, 4, 3, 2, 1]
const DOT_RADIUS = 5
const ROUNDED_STYLE = ' style="rx:var(--_r)"'

/** Consecutive tasks of the same section. */
interface SectionRun {
  /**
   * Empty for tasks before the first section.
   */
  name: string
  /**
   * Index of the first task of the run in the list of all tasks.
   */
  first: number
  count: number
  /**
   * Set only for runs with a name, once the width of the boxes is known. Without it, no header is
   * written.
   */
  label?: LabelBlock
}

/**
 * Works from top to bottom: title, section headers, task boxes, chart and legend. Widths come
 * first because the wrapping of the labels determines the heights, and each height determines the
 * position of the next part.
 */
export function drawJourney(model: JourneyModel, options: RenderOptions): SvgDrawing {
  const { measurer, fontSize, smallSize, padding } = resolveDrawingSettings(options)
  const scaleFontSize = Math.round(0.75 * fontSize)
  const rowHeight = Math.round(1.5 * smallSize)
  const { tasks } = model
  const people = journeyActors(tasks)

  let labelWidth = DEFAULT_LABEL_WIDTH
  let labels = tasks.map(({ task }) => layoutLiteralLabel(task, measurer, smallSize, DEFAULT_LABEL_WIDTH))
  // If a label is still too wide, all boxes grow together and all labels are laid out again. A
  // widest label of 150.3 gives a width of 151, one of 260 gives the maximum of 200.
  if (widestLabelWidth(labels) > DEFAULT_LABEL_WIDTH) {
    labelWidth = Math.min(Math.ceil(widestLabelWidth(labels)), MAX_LABEL_WIDTH)
    labels = tasks.map(({ task }) => layoutWrappedLabel(task, measurer, smallSize, labelWidth))
  }
  const boxWidth = labelWidth + 20
  const columnDistance = boxWidth + BOX_GAP
  // Width of adjacent boxes without the gap after the last one. With labels of 124, a box is 144
  // wide and three boxes take 3 * 156 - 12 = 456. The maximum prevents a negative width for no
  // tasks.
  const widthOf = (count: number) => Math.max(0, count * columnDistance - BOX_GAP)
  const rowWidth = widthOf(tasks.length)
  // The legend may be wider than the boxes, so that a journey with one or two tasks doesn't
  // squeeze the names into many rows.
  const legend = layoutActorLegend(people, Math.max(rowWidth, 240), rowHeight, smallSize, measurer)

  const chartWidth = tasks.length > 0 ? SCALE_WIDTH + rowWidth : 0
  const title = layoutWrappedLabel(model.title, measurer, fontSize, Math.max(chartWidth, 320), BOLD_BIT)
  const legendWidth = tasks.length > 0 ? SCALE_WIDTH + legend.width : 0
  const contentWidth = Math.max(chartWidth, title.width, legendWidth)
  // Left edge of the first box, to the right of the scale. The chart is centered if the title or
  // legend is wider: a chart of 168 in a content width of 320 starts its boxes at padding + 76 +
  // 24.
  const left = padding + (contentWidth - chartWidth) / 2 + SCALE_WIDTH
  const headerTop = padding + (title.height > 0 ? title.height + TITLE_GAP : 0)
  const width = Math.ceil(contentWidth + 2 * padding)
  // Shared by journeys with and without tasks. The height is at least twice the padding, even if
  // there is no title.
  const createDrawing = (bottom: number, content: string): SvgDrawing => {
    const height = Math.ceil(Math.max(bottom, padding) + padding)
    const heading = renderDiagramTitle(title, padding + contentWidth / 2, padding + title.height / 2)
    const svg = writeSvgRoot('journey', width, height, fontSize, options, model, heading + content)
    return { svg, width, height, links: [] }
  }
  if (tasks.length === 0) return createDrawing(headerTop, '')

  const runs = sectionRuns(tasks)
  let headerHeight = 0
  for (const run of runs) {
    // Tasks before the first section get no header, but their boxes still start below the header
    // row, in line with the others.
    if (!run.name) continue
    run.label = layoutWrappedLabel(run.name, measurer, smallSize, widthOf(run.count) - 20, BOLD_BIT)
    // All headers get the height of the tallest one.
    headerHeight = Math.max(headerHeight, Math.max(run.label.height, rowHeight) + 12)
  }
  const maxLabelHeight = labels.reduce((max, { height }) => Math.max(max, height), rowHeight)
  // If any task has people, all boxes reserve space for the dots, which keeps their bottom edges
  // aligned.
  const boxHeight = maxLabelHeight + 2 * BOX_PADDING + (people.length > 0 ? PEOPLE_HEIGHT : 0)
  const boxTop = headerTop + (headerHeight > 0 ? headerHeight + 6 : 0)
  const boxBottom = boxTop + boxHeight
  // Level 5 is at the top and each lower level is 26 further down, so 3.5 is 39 below 5. The face
  // of a 5 starts 16 below the boxes.
  const scoreY = (level: number) => boxBottom + JOURNEY_FACE_RADIUS + 16 + (5 - level) * SCORE_STEP

  let [stems, line, faces] = ['', '', '']
  for (const [at, { score }] of tasks.entries()) {
    const x = left + at * columnDistance + boxWidth / 2
    // Only the position uses the clamped score. The face gets the original one, which leads to the
    // same mood, also for NaN.
    const y = scoreY(clampJourneyScore(score))
    // The dashed stem ends at the upper edge of the face.
    stems += formatSvgNumbers`M${x},${boxBottom}V${y - JOURNEY_FACE_RADIUS}`
    line += (at === 0 ? 'M' : 'L') + formatSvgNumbers`${x},${y}`
    faces += drawJourneyFace(x, y, score)
  }
  const grid = SCORES.map(level => formatSvgNumbers`M${left - 6},${scoreY(level)}H${left + rowWidth}`).join(
    '',
  )
  const scale = SCORES.map(
    level =>
      `<text ${formatSvgNumbers`x="${left - 12}" y="${scoreY(level) + scaleFontSize * 0.35}"`}>${level}</text>`,
  ).join('')

  // The colors follow the position in `people`. The legend is laid out from the same list and
  // colors its items by position too, so the two agree.
  const colorOf = new Map(people.map((name, slot) => [name, seriesColor(slot)]))
  const writeTask = (at: number) => {
    const { task, people: taskPeople } = tasks[at]!
    const x = left + at * columnDistance
    const box = rectElement(
      x,
      boxTop,
      boxWidth,
      boxHeight,
      ` fill="var(--_s)" stroke="var(--_b)"${ROUNDED_STYLE}`,
    )
    // Labels are centered in the height of the tallest label, so short ones don't stick to the top
    // of their box.
    const centerY = boxTop + BOX_PADDING + maxLabelHeight / 2
    const label = writeLabelText(labels[at]!, x + boxWidth / 2, centerY, ` font-size="${smallSize}"`)
    // Empty names are removed because `people` doesn't contain them, so they have no color.
    const dots = writePeople(
      taskPeople.filter(Boolean),
      colorOf,
      x + boxWidth / 2,
      boxBottom - 13,
      boxWidth - 30,
    )
    return `<g class="kiva-node kiva-task" data-id="${decodeAndEscape(task.trim())}">${box}${label}${dots}</g>`
  }
  const groups = runs.map(({ name, first, count, label }) => {
    // The index of the task in the whole list is needed here, as it determines the column and the
    // label.
    const boxes = Array.from({ length: count }, (_, at) => writeTask(first + at)).join('')
    if (!label) return boxes
    const [x, w] = [left + first * columnDistance, widthOf(count)]
    const headerRect = rectElement(x, headerTop, w, headerHeight, ` fill="var(--_a)"${ROUNDED_STYLE}`)
    const attrs = ` font-size="${smallSize}" font-weight="var(--_hw)"`
    const heading = writeLabelText(label, x + w / 2, headerTop + headerHeight / 2, attrs)
    return `<g class="kiva-cluster kiva-section" data-id="${decodeAndEscape(name.trim())}">${headerRect}${heading}${boxes}</g>`
  })

  const chartBottom = scoreY(1) + JOURNEY_FACE_RADIUS
  const legendTop = chartBottom + 16
  // Later parts cover earlier ones. The faces come after the stems and the line, so that their
  // filled circles hide the line behind them.
  const content = [
    unfilledPathElement(grid, ' class="kiva-grid" stroke="var(--_a)"'),
    `<g class="kiva-scale" font-size="${scaleFontSize}" text-anchor="end" fill="var(--_m)">${scale}</g>`,
    unfilledPathElement(stems, ' class="kiva-stems" stroke="var(--_b)" stroke-dasharray="2 3"'),
    tasks.length > 1
      ? unfilledPathElement(line, ' class="kiva-edge" stroke="var(--_l)" stroke-linejoin="round"')
      : '',
    faces,
    ...groups,
    renderActorLegend(legend, left + (rowWidth - legend.width) / 2, legendTop, smallSize),
  ]
  // Without people, the drawing ends at the bottom of the lowest possible face, without the gap
  // before the legend.
  return createDrawing(people.length > 0 ? legendTop + legend.height : chartBottom, content.join(''))
}

/**
 * Moves a score into the range of the chart: 0 becomes 1, and 9 or infinity becomes 5. NaN becomes
 * 3, the middle, and needs its own case because comparisons with it are false.
 */
export function clampJourneyScore(score: number): number {
  return Number.isNaN(score) ? 3 : clampToRange(score, 1, 5)
}

/**
 * Compares each task only with the last run, so a name that returns later starts a new run. The
 * sections A, A, B, A give runs of 2, 1 and 1 that start at 0, 2 and 3.
 */
function sectionRuns(tasks: readonly JourneyTask[]): SectionRun[] {
  const runs: SectionRun[] = []
  for (const [at, { section }] of tasks.entries()) {
    const last = runs.at(-1)
    if (last?.name === section) last.count++
    else runs.push({ name: section, first: at, count: 1 })
  }
  return runs
}

/** Writes a dot for each person. The dots are closer together if there are many. */
function writePeople(
  names: readonly string[],
  colorOf: ReadonlyMap<string, string>,
  centerX: number,
  y: number,
  availableWidth: number,
): string {
  // In a box of 144, 114 are available: nine dots keep the step of 13, ten get 114 / 9, about
  // 12.7. The inner maximum avoids a division by zero for one name.
  const step = Math.min(13, availableWidth / Math.max(names.length - 1, 1))
  return names
    .map((name, at) => {
      // Offsets are symmetric around the center: -13, 0 and 13 for three names.
      const positionAttrs = formatSvgNumbers`cx="${centerX + (at - (names.length - 1) / 2) * step}" cy="${y}"`
      const title = `<title>${decodeAndEscape(name)}</title>`
      return `<circle class="kiva-actor" ${positionAttrs} r="${DOT_RADIUS}" fill="${colorOf.get(name)}" stroke="var(--_s)">${title}</circle>`
    })
    .join('')
}
