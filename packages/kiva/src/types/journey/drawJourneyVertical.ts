// Draws a user journey from top to bottom, with a card for each task. Used on narrow screens.
import type { RenderOptions, SvgDrawing } from '../../contract/options.ts'
import { seriesColor } from '../../drawing/colors.ts'
import { BOLD_BIT } from '../../drawing/styleBits.ts'
import { formatSvgNumbers, rectElement, unfilledPathElement } from '../../shapes/shapeSvgElements.ts'
import { resolveDrawingSettings } from '../../svg/drawingSettings.ts'
import { renderDiagramTitle, writeSvgRoot } from '../../svg/root.ts'
import { layoutWrappedLabel } from '../../text/fitTextToWidth.ts'
import { writeTextBlock } from '../../text/writeLabel.ts'
import { clampJourneyScore } from './drawJourney.ts'
import { drawJourneyFace, JOURNEY_FACE_RADIUS } from './drawJourneyFace.ts'
import { type JourneyModel, type JourneyTask, journeyActors } from './parseJourney.ts'

const TITLE_GAP = 16
const CARD_GAP = 16
const CARD_PADDING = 8
/** Width of the area for the face on a card. */
const FACE_AREA_WIDTH = 72
/**
 * Leaves room beside a short label for the face, which is 22 high, and the score below it.
 */
const MIN_LABEL_HEIGHT = 42
const ROW_GAP = 4

/**
 * `y` and `contentWidth` are shared by the two inner functions: each writes at the current `y`,
 * moves it down and widens the content if needed. They must therefore be called in the order of
 * the drawing.
 */
export function drawJourneyVertical(model: JourneyModel, options: RenderOptions): SvgDrawing {
  const { measurer, fontSize, smallSize, padding } = resolveDrawingSettings(options)
  // A maximum width of 300 with a padding of 8 gives a column of 284. Below 140 the column stops
  // shrinking, and the drawing becomes wider than requested.
  const columnWidth = Math.max(140, (options.maxWidth ?? 320) - 2 * padding)
  const colorOf = new Map(journeyActors(model.tasks).map((name, slot) => [name, seriesColor(slot)]))
  const title = layoutWrappedLabel(model.title, measurer, fontSize, columnWidth, BOLD_BIT)
  let contentWidth = title.width
  let y = padding + (title.height > 0 ? title.height + TITLE_GAP : 0)

  const writeSection = (name: string) => {
    const label = layoutWrappedLabel(name, measurer, fontSize, columnWidth - 16, BOLD_BIT)
    // An empty name takes no space, so `y` stays where it is.
    if (label.height === 0) return ''
    const attrs = ' class="kiva-cluster-label" font-weight="var(--_hw)"'
    const text = writeTextBlock(label, padding + 8, y, attrs)
    contentWidth = Math.max(contentWidth, label.width + 16)
    y += label.height + 8
    return text
  }

  // Lays out the people before the box is written, because the height of the card depends on their
  // rows.
  const writeCard = ({ task, score, people }: JourneyTask, at: number) => {
    const label = layoutWrappedLabel(task, measurer, smallSize, columnWidth - FACE_AREA_WIDTH)
    const labelHeight = Math.max(label.height, MIN_LABEL_HEIGHT)
    // The card grows with a label that is still wider than its space after wrapping, so that the
    // text doesn't reach the face.
    const width = Math.max(columnWidth, label.width + FACE_AREA_WIDTH)
    const fontSizeAttr = ` font-size="${smallSize}"`
    let rows = ''
    let rowTop = y + CARD_PADDING + labelHeight + ROW_GAP
    for (const name of people.filter(Boolean)) {
      const person = layoutWrappedLabel(name, measurer, smallSize, columnWidth - 44)
      // A name with several lines makes its row taller, and its dot is centered beside them.
      const height = Math.max(16, person.height)
      const centerY = rowTop + height / 2
      rows +=
        `<circle class="kiva-actor" ${formatSvgNumbers`cx="${padding + 16}" cy="${centerY}"`} r="5" fill="${colorOf.get(name)}"/>` +
        writeTextBlock(
          person,
          padding + 28,
          centerY - person.height / 2,
          ` class="kiva-journey-actor"${fontSizeAttr}`,
        )
      rowTop += height + ROW_GAP
    }
    // Removes the gap after the last row. A card with a short label and no people is 8 + 42 + 8 =
    // 58 high.
    const height = rowTop - ROW_GAP + CARD_PADDING - y
    const box = rectElement(
      padding,
      y,
      width,
      height,
      ' fill="var(--_s)" stroke="var(--_b)" style="rx:var(--_r)"',
    )
    const text = writeTextBlock(label, padding + 10, y + CARD_PADDING, ` class="kiva-label"${fontSizeAttr}`)
    // Measured from the right edge of this card, which may be wider than the column.
    const faceX = padding + width - 28
    const face = drawJourneyFace(faceX, y + CARD_PADDING + JOURNEY_FACE_RADIUS, score)
    const positionAttrs = formatSvgNumbers`x="${faceX}" y="${y + CARD_PADDING + 2 * JOURNEY_FACE_RADIUS + smallSize}"`
    // A score that isn't a number shows only the neutral face. Others are shown as clamped, so 7
    // appears as 5.
    const scoreText = Number.isNaN(score)
      ? ''
      : `<text class="kiva-journey-score" ${positionAttrs}${fontSizeAttr} text-anchor="middle">${formatSvgNumbers`${clampJourneyScore(score)}`}</text>`
    // From here on, `y` is the bottom of the card, where the connector to the next card starts.
    y += height
    contentWidth = Math.max(contentWidth, width)
    const isLast = at === model.tasks.length - 1
    const connector = isLast
      ? ''
      : unfilledPathElement(
          formatSvgNumbers`M${padding + width / 2},${y}v${CARD_GAP}`,
          ' class="kiva-edge" stroke="var(--_l)"',
        )
    y += CARD_GAP
    return `<g class="kiva-node kiva-journey-step" data-id="${at}">${box}${text}${face}${scoreText}${rows}</g>${connector}`
  }

  // Undefined differs from any section name, including the empty one, so the first task also goes
  // through `writeSection`.
  let section: string | undefined
  const cards = model.tasks.map((task, at) => {
    const heading = task.section === section ? '' : writeSection(task.section)
    section = task.section
    // The heading is already written at this point, and the card starts at the `y` it left behind.
    return heading + writeCard(task, at)
  })
  // Each card adds a gap below it, so the one after the last card is subtracted again.
  const bottom = Math.max(padding + title.height, model.tasks.length > 0 ? y - CARD_GAP : y)
  const width = Math.ceil(contentWidth + 2 * padding)
  const height = Math.ceil(bottom + padding)
  const heading = renderDiagramTitle(title, width / 2, padding + title.height / 2)
  const svg = writeSvgRoot('journey', width, height, fontSize, options, model, heading + cards.join(''))
  return { svg, width, height, links: [] }
}
