// The same causes one below the other, for narrow screens.
import type { Drawing, RenderOptions } from '../../contract/options.ts'
import { decodeAndEscape } from '../../drawing/escape.ts'
import { BOLD } from '../../drawing/styleBits.ts'
import { contentWidthBudget } from '../../drawing/widths.ts'
import { path, rectAt } from '../../shapes/outlines.ts'
import { drawingBasics } from '../../svg/basics.ts'
import { writeSvgRoot, writeTitle } from '../../svg/root.ts'
import { rewrapLabel } from '../../text/fitLabel.ts'
import { layoutBoldLabel, layoutLabel } from '../../text/layoutLabel.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import { TITLE_GAP } from './drawFishbone.ts'
import type { IshikawaModel, IshikawaNode } from './model.ts'

const ROW_GAP = 12
const LEAST_WIDTH = 140
const LEAST_LABEL = 60
const BOX = ' fill="var(--_s)" stroke="var(--_b)"'

/**
 * Walks the rows from top to bottom with a running y, collecting lines and nodes separately and
 * tracking the widest row for the final size.
 */
export function drawIshikawaVertical({ title, root }: IshikawaModel, options: RenderOptions): Drawing {
  const { measurer, fontSize, smallSize, padding } = drawingBasics(options)
  // Never less than 140, however small the requested maximum is.
  const room = Math.max(LEAST_WIDTH, (options.maxWidth ?? 320) - 2 * padding)
  const heading = layoutBoldLabel(title, measurer, fontSize, contentWidthBudget(options))
  const rows = listNodes(root)
  const deepest = rows.reduce((most, { depth }) => Math.max(most, depth), 0)
  // The step shrinks as the tree gets deeper. With a room of 200 and 8 levels it is 80 / 8 = 10;
  // very deep trees end up at 2.
  const step = Math.min(20, Math.max(2, (room - 120) / Math.max(1, deepest)))

  let y = padding + (heading.height > 0 ? heading.height + TITLE_GAP : 0)
  let widest = heading.width
  let edges = ''
  let nodes = ''
  // Parallel to `rows`: each pass adds one entry, and parents come first, so a child finds its
  // parent's entry already there.
  const feet: { x: number; bottom: number }[] = []
  for (const { node, depth, parent } of rows) {
    // The problem and its categories get a box and bold text in the normal size; causes are plain
    // and smaller.
    const isMain = depth < 2
    const x = padding + depth * step
    // At least 60 even if the indentation has used up the room, so deep rows may stick out and
    // widen the drawing.
    const labelWidth = Math.max(LEAST_LABEL, room - depth * step - 20)
    const size = isMain ? fontSize : smallSize
    const whole = layoutLabel(node.text, false, measurer, size, labelWidth, isMain ? BOLD : 0)
    const label = rewrapLabel(whole, measurer, labelWidth)
    const [w, h] = [label.width + 20, label.height + 12]
    // The root looks up index -1, finds nothing and gets no line.
    const from = feet[parent]
    if (from) {
      // Down from the parent, or from where the previous sibling's line turned off, then right to
      // the middle of this row.
      edges += `<path class="kiva-edge" d="${path`M${from.x},${from.bottom}V${y + h / 2}H${x}`}" fill="none" stroke="var(--_b)"/>`
      // Borders are translucent: two on one another would be darker.
      from.bottom = y + h / 2
    }
    const part = ['head', 'category'][depth] ?? 'cause'
    const box = isMain ? rectAt(x, y, w, h, ` rx="${depth === 0 ? 12 : 4}"${BOX}`) : ''
    const font = isMain ? ' font-weight="var(--_hw)"' : ` font-size="${smallSize}"`
    const text = writeLabelText(label, x + w / 2, y + h / 2, ` class="kiva-label"${font}`)
    nodes += `<g class="kiva-node kiva-ishikawa-${part}" data-id="${decodeAndEscape(node.text)}">${box}${text}</g>`
    // The line to the children will start below this row, half a step to the right of its left
    // edge.
    feet.push({ x: x + step / 2, bottom: y + h })
    // The title took part as the starting value, so a long title can set the width as well.
    widest = Math.max(widest, x - padding + w)
    y += h + ROW_GAP
  }
  const width = Math.ceil(widest + 2 * padding)
  // The last row has no gap below it. An empty diagram without a title still keeps its padding at
  // the top and bottom.
  const height = Math.ceil(Math.max(padding + heading.height, y - ROW_GAP) + padding)
  const content = writeTitle(heading, width / 2, padding + heading.height / 2) + edges + nodes
  return {
    svg: writeSvgRoot('ishikawa', width, height, fontSize, options, {}, content),
    width,
    height,
    links: [],
  }
}

interface Row {
  node: IshikawaNode
  depth: number
  /** The row of its parent, -1 for none. */
  parent: number
}

/**
 * Flattens the tree depth first without recursion, so its depth isn't limited by the call stack.
 */
function listNodes(root: IshikawaNode | undefined): Row[] {
  const rows: Row[] = []
  const waiting: Row[] = root ? [{ node: root, depth: 0, parent: -1 }] : []
  while (waiting.length > 0) {
    const row = waiting.pop()!
    const { children } = row.node
    // The last child goes in first, which makes the first one come out next. Children refer to
    // this row by the index it receives when it is added after the loop.
    for (let at = children.length - 1; at >= 0; at--)
      waiting.push({ node: children[at]!, depth: row.depth + 1, parent: rows.length })
    rows.push(row)
  }
  return rows
}
