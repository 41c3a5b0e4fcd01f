// Measures the boxes of a requirement diagram and lays out the texts inside them.
import type { TextMeasurer } from '../../contract/options.ts'
import { BOLD_BIT } from '../../drawing/styleBits.ts'
import { newLayoutNode } from '../../layout/cluster/clusterLayoutTypes.ts'
import type { MeasuredGraphNode } from '../../scene/graphLayout.ts'
import type { DrawingSettings } from '../../svg/drawingSettings.ts'
import { fontStyleBits, type SplitStyle } from '../../svg/shapeAndTextStyles.ts'
import { isIdentifier, layoutLabel } from '../../text/layoutLabel.ts'
import type { LabelBlock } from '../../text/measuredLabel.ts'
import type { RequirementNode } from './requirementGraph.ts'

/**
 * Computes the size of a requirement or element box from its texts. measureRequirement lays out
 * the kind, the bold name and one row for each field that has text, then combines their widths and
 * heights with fixed paddings. Keywords go through a cache that the caller creates once and passes
 * in for each box, whereas names and values are laid out each time. Labels are laid out plain
 * first and then restyled, which changes widths but not line breaks.
 */
export interface RequirementFieldRow {
  key: LabelBlock
  value: LabelBlock
  /**
   * The larger of the two label heights, without the gap of 2 that the box height adds per row.
   */
  height: number
}

export interface RequirementBox extends MeasuredGraphNode {
  node: RequirementNode
  style: SplitStyle
  /** Type of the requirement or element in guillemets, such as «Design Constraint». */
  kind: LabelBlock
  name: LabelBlock
  rows: readonly RequirementFieldRow[]
  /**
   * Width of the widest key, or 0 if there are no rows.
   */
  keyWidth: number
  headHeight: number
}

const MAX_NAME_WIDTH = 280
const MAX_VALUE_WIDTH = 240
const MIN_WIDTH = 120
const NO_WRAP_WIDTH = 4000

/** Returns the label of a keyword, such as "Risk". All boxes share these labels. */
type MemoizedLabelLayout = (word: string, fontSize: number, styleBits?: number) => LabelBlock

export function memoizeLabelLayout(measurer: TextMeasurer): MemoizedLabelLayout {
  const cache = new Map<string, LabelBlock>()
  return (word, fontSize, styleBits = 0) => {
    // Words may contain spaces, but the key stays unambiguous because its last two parts are
    // numbers, as in "Risk 12 0". The measurer isn't part of it, since each cache belongs to one
    // measurer.
    const key = `${word} ${fontSize} ${styleBits}`
    let label = cache.get(key)
    if (!label) {
      label = restyleLabel(layoutLabel(word, false, measurer, fontSize, NO_WRAP_WIDTH), styleBits, measurer)
      cache.set(key, label)
    }
    return label
  }
}

export function measureRequirement(
  node: RequirementNode,
  style: SplitStyle,
  settings: DrawingSettings,
  layoutMemoizedLabel: MemoizedLabelLayout,
): RequirementBox {
  const { measurer } = settings
  const { requirement, element } = node
  const styleBits = fontStyleBits(style)
  const fontSize = style.fontSize ?? settings.fontSize
  // A font size in the style replaces both sizes of the settings, so the small texts then are as
  // large as the name.
  const smallSize = style.fontSize ?? settings.smallSize
  const kind = layoutMemoizedLabel(`«${requirement?.type ?? 'Element'}»`, smallSize, styleBits)
  const plainName = layoutLabel(node.id, !isIdentifier(node.id), measurer, fontSize, MAX_NAME_WIDTH)
  // Lines were broken at the plain width, so the bold name can end up wider than MAX_NAME_WIDTH.
  const name = restyleLabel(plainName, styleBits | BOLD_BIT, measurer)

  const rows: RequirementFieldRow[] = []
  let [keyWidth, valueWidth, fieldsHeight] = [0, 0, 0]
  const addRow = (fieldName: string, fieldText: string) => {
    if (!fieldText) return
    const key = layoutMemoizedLabel(fieldName, smallSize, styleBits)
    const value = restyleLabel(
      layoutLabel(fieldText, true, measurer, smallSize, MAX_VALUE_WIDTH),
      styleBits,
      measurer,
    )
    const height = Math.max(key.height, value.height)
    rows.push({ key, value, height })
    keyWidth = Math.max(keyWidth, key.width)
    valueWidth = Math.max(valueWidth, value.width)
    fieldsHeight += height + 2
  }
  if (requirement) {
    addRow('ID', requirement.requirementId)
    addRow('Text', requirement.text)
    addRow('Risk', requirement.risk)
    addRow('Verification', requirement.verifyMethod)
  }
  if (element) {
    addRow('Type', element.type)
    addRow('Doc Ref', element.docRef)
  }
  const hasRows = rows.length > 0
  const headHeight = 20 + kind.height + name.height
  // With a kind 80 wide and a name 60 wide, 80 + 28 = 108 is raised to 120.
  const headWidth = Math.max(MIN_WIDTH, Math.max(kind.width, name.width) + 28)
  // With keys 70 wide and values 100 wide, the rows need 70 + 12 + 100 + 28 = 210.
  const w = hasRows ? Math.max(headWidth, keyWidth + 12 + valueWidth + 28) : headWidth
  // Two rows of height 15 make fieldsHeight 34, so they add 34 + 18 = 52. Without rows the box
  // ends with its head.
  const h = headHeight + (hasRows ? fieldsHeight + 18 : 0)
  const box = newLayoutNode(w, h)
  return { node, style, kind, name, rows, keyWidth, headHeight, w, h, box, loops: 0, loopLabelsLength: 0 }
}

/** Adds styles to a label and measures it again. The line breaks stay the same. */
export function restyleLabel(label: LabelBlock, styleBits: number, measurer: TextMeasurer): LabelBlock {
  // Returns the same object, which may be a label from the cache, so callers must not modify the
  // result.
  if (styleBits === 0 || label.lines.length === 0) return label
  const lines = label.lines.map(line =>
    line.map(run => {
      const style = run.style | styleBits
      // Icons and math keep their width, because measuring text doesn't apply to them.
      if (run.icon !== undefined || run.math) return { ...run, style }
      return { text: run.text, style, width: measurer.width(run.text, label.size, style) }
    }),
  )
  const widths = lines.map(line => line.reduce((sum, { width }) => sum + width, 0))
  return { ...label, lines, widths, width: widths.reduce((max, width) => Math.max(max, width), 0) }
}
