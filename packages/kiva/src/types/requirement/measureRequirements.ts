// How large the boxes of a requirement diagram are, and what stands in them.
import type { TextMeasurer } from '../../contract/options.ts'
import { BOLD } from '../../drawing/styleBits.ts'
import { newLayoutNode } from '../../layout/cluster/records.ts'
import type { SceneBox } from '../../scene/scene.ts'
import type { Basics } from '../../svg/basics.ts'
import { type SplitStyle, styleBitsOf } from '../../svg/style.ts'
import type { LabelBlock } from '../../text/label.ts'
import { layoutLabel } from '../../text/layoutLabel.ts'
import type { RequirementNode } from './requirementGraph.ts'

export interface FieldRow {
  key: LabelBlock
  value: LabelBlock
  height: number
}

export interface RequirementBox extends SceneBox {
  node: RequirementNode
  style: SplitStyle
  /** What it is, between guillemets. */
  kind: LabelBlock
  name: LabelBlock
  rows: readonly FieldRow[]
  keyWidth: number
  headHeight: number
}

const NAME_WIDTH = 280
const VALUE_WIDTH = 240
const LEAST_WIDTH = 120
const NO_WRAP = 4000

/** Lays out the words of the language itself, each once for all boxes. */
type WordLabels = (word: string, size: number, bits?: number) => LabelBlock

export function createWordLabels(measurer: TextMeasurer): WordLabels {
  const known = new Map<string, LabelBlock>()
  return (word, size, bits = 0) => {
    const key = `${word} ${size} ${bits}`
    let label = known.get(key)
    if (!label) {
      label = restyleLabel(layoutLabel(word, false, measurer, size, NO_WRAP), bits, measurer)
      known.set(key, label)
    }
    return label
  }
}

export function measureRequirement(
  node: RequirementNode,
  style: SplitStyle,
  basics: Basics,
  wordLabel: WordLabels,
): RequirementBox {
  const { measurer } = basics
  const { requirement, element } = node
  const bits = styleBitsOf(style)
  const fontSize = style.fontSize ?? basics.fontSize
  const smallSize = style.fontSize ?? basics.smallSize
  const kind = wordLabel(`«${requirement?.type ?? 'Element'}»`, smallSize, bits)
  const plainName = layoutLabel(node.id, true, measurer, fontSize, NAME_WIDTH)
  const name = restyleLabel(plainName, bits | BOLD, measurer)

  const rows: FieldRow[] = []
  let [keyWidth, valueWidth, fieldsHeight] = [0, 0, 0]
  const addRow = (word: string, written: string) => {
    if (!written) return
    const key = wordLabel(word, smallSize, bits)
    const value = restyleLabel(layoutLabel(written, true, measurer, smallSize, VALUE_WIDTH), bits, measurer)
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
  const headWidth = Math.max(LEAST_WIDTH, Math.max(kind.width, name.width) + 28)
  const w = hasRows ? Math.max(headWidth, keyWidth + 12 + valueWidth + 28) : headWidth
  const h = headHeight + (hasRows ? fieldsHeight + 18 : 0)
  const box = newLayoutNode(w, h)
  return { node, style, kind, name, rows, keyWidth, headHeight, w, h, box, loops: 0, loopLabels: 0 }
}

/** The same lines, set in further styles. */
export function restyleLabel(block: LabelBlock, bits: number, measurer: TextMeasurer): LabelBlock {
  if (bits === 0 || block.lines.length === 0) return block
  const lines = block.lines.map(line =>
    line.map(run => {
      const style = run.style | bits
      if (run.icon !== undefined || run.math) return { ...run, style }
      return { text: run.text, style, width: measurer.width(run.text, block.size, style) }
    }),
  )
  const widths = lines.map(line => line.reduce((sum, { width }) => sum + width, 0))
  return { ...block, lines, widths, width: widths.reduce((most, width) => Math.max(most, width), 0) }
}
