// Places the causes of a category along its bone, the line to the spine. The causes are horizontal, their own causes
// are slanted, and so on in turn. Positions are relative to the point where the category's bone meets the spine.
// Vertical distances are always positive, so that the layout fits above and below the spine.
import type { TextMeasurer } from '../../contract/options.ts'
import { layoutLabel } from '../../text/layoutLabel.ts'
import type { LabelBlock } from '../../text/measuredLabel.ts'
import type { IshikawaNode } from './ishikawaModel.ts'

/** How far a slanted bone moves to the left for each pixel that it moves away from the spine. */
export const FISHBONE_SLOPE = 0.5
export const FISHBONE_LABEL_GAP = 5
const MAX_CATEGORY_TEXT_WIDTH = 180
const MAX_CAUSE_TEXT_WIDTH = 200
const FIRST_CAUSE_DISTANCE = 14
const ROW_PADDING = 6
const CAUSES_TO_BOX_GAP = 8
const BRANCH_STEP = 22
const LEAF_LENGTH = 18

export interface FishboneCause {
  label: LabelBlock
  /** 2 for a cause of the category, 3 for a cause of that cause, and so on. */
  depth: number
  /** Index of the parent in the list of bones, or -1 if the parent is the category. */
  parent: number
  /** Index among its siblings, starting with the one nearest to the spine. */
  slot: number
  /** Number of causes of this cause. */
  kids: number
  /** Distance from the spine. */
  rise: number
  /**
   * The x coordinates where the bone leaves its parent (`at`) and where its label ends (`textEnd`). Both are relative
   * to the category's bone at the same height.
   */
  at: number
  textEnd: number
}

export interface FishboneCategoryLayout {
  node: IshikawaNode
  label: LabelBlock
  boxW: number
  boxH: number
  bones: FishboneCause[]
  /** Distance from the spine to the box. */
  rise: number
  /** Width that the category needs on the left of its bone. */
  reach: number
}

export const isHorizontalBone = ({ depth }: FishboneCause) => depth % 2 === 0

/**
 * Lays out a category and its causes. Above the spine, the order of the causes is reversed, so that it is always the
 * order of the text from top to bottom.
 */
export function layoutIshikawaBones(
  node: IshikawaNode,
  isAboveSpine: boolean,
  measurer: TextMeasurer,
  fontSize: number,
  causeFontSize: number,
): FishboneCategoryLayout {
  const label = layoutLabel(node.text, false, measurer, fontSize, MAX_CATEGORY_TEXT_WIDTH)
  const { bones, rows } = collectBones(node, isAboveSpine, text =>
    layoutLabel(text, false, measurer, causeFontSize, MAX_CAUSE_TEXT_WIDTH),
  )
  let rise = FIRST_CAUSE_DISTANCE
  for (const bone of rows) {
    const height = Math.max(bone.label.height, Math.round(1.5 * causeFontSize)) + ROW_PADDING
    bone.rise = rise + height / 2
    rise += height
  }
  const boxW = label.width + 20
  let reach = boxW / 2
  for (const bone of bones) {
    const parent = bones[bone.parent]
    if (isHorizontalBone(bone)) {
      bone.at = parent?.at ?? 0
      bone.textEnd =
        bone.at - (bone.kids > 0 ? (bone.kids + 1) * BRANCH_STEP : LEAF_LENGTH) - FISHBONE_LABEL_GAP
    } else {
      bone.at = parent!.at - (parent!.kids - bone.slot) * BRANCH_STEP
      bone.textEnd = bone.at - FISHBONE_LABEL_GAP
    }
    reach = Math.max(reach, bone.label.width - bone.textEnd)
  }
  return { node, label, boxW, boxH: label.height + 10, bones, rise: rise + CAUSES_TO_BOX_GAP, reach }
}

/**
 * Creates the bones of a category. `rows` contains them by their distance from the spine: a horizontal bone comes
 * before its own causes, a slanted bone after them.
 */
function collectBones(
  category: IshikawaNode,
  isAboveSpine: boolean,
  layoutText: (text: string) => LabelBlock,
): { bones: FishboneCause[]; rows: FishboneCause[] } {
  const bones: FishboneCause[] = []
  const rows: FishboneCause[] = []
  const stack: (FishboneCause | { node: IshikawaNode; depth: number; parent: number; slot: number })[] = []
  const visitChildren = ({ children }: IshikawaNode, depth: number, parent: number) => {
    for (let slot = children.length - 1; slot >= 0; slot--)
      stack.push({ node: children[isAboveSpine ? children.length - 1 - slot : slot]!, depth, parent, slot })
  }
  visitChildren(category, 2, -1)
  while (stack.length > 0) {
    const next = stack.pop()!
    if ('label' in next) {
      rows.push(next)
      continue
    }
    const { node, ...position } = next
    const bone: FishboneCause = {
      ...position,
      label: layoutText(node.text),
      kids: node.children.length,
      rise: 0,
      at: 0,
      textEnd: 0,
    }
    bones.push(bone)
    if (isHorizontalBone(bone)) rows.push(bone)
    else stack.push(bone)
    visitChildren(node, bone.depth + 1, bones.length - 1)
  }
  return { bones, rows }
}
