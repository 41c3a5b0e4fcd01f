// Places the commits of a git graph on lanes, one lane for each branch. In these files, "along" means the direction of
// the lanes, and "across" the direction from lane to lane.
import type { TextMeasurer } from '../../contract/options.ts'
import { layoutLiteralLabel } from '../../text/layoutLabel.ts'
import type { LabelBlock } from '../../text/measuredLabel.ts'
import { CommitType, type GitCommit } from './gitRepository.ts'
import type { GitGraphDirection, GitGraphModel } from './parseGitGraph.ts'
import type { GitGraphSettings } from './settings.ts'

export const COMMIT_DOT_RADIUS = 7
/** Distance between a dot and its tags. */
export const COMMIT_TO_TAG_GAP = 6
/** Measured along the lanes. */
export const MAX_LANE_CHANGE_CURVE_LENGTH = 36
const COMMIT_STEP = 44
const LANE_STEP = 44
const MIN_GAP = 8
const UNLIMITED_WIDTH = 4000

export interface BranchLane {
  name: string
  label: LabelBlock
  /** How far the commits extend towards the previous lane and towards the next one. */
  extentBefore: number
  extentAfter: number
  across: number
  /** Positions of the commits along the lane, in ascending order. */
  commitPositions: number[]
}

export interface PlacedCommit {
  commit: GitCommit
  /** Index of the lane. */
  lane: number
  along: number
  label?: LabelBlock
  tags: readonly LabelBlock[]
  /** Half the length that the commit occupies along its lane. */
  halfLength: number
  /**
   * Lines from a lane above should reach the commit's lane at this distance before the commit, so that they don't cross
   * its tags.
   */
  clearance: number
  parents: { parent: PlacedCommit; isFirst: boolean }[]
}

export const tagBoxWidth = (tagLabel: LabelBlock) => 11 + tagLabel.width + 6

export function placeCommits(
  model: GitGraphModel,
  direction: GitGraphDirection,
  settings: GitGraphSettings,
  measurer: TextMeasurer,
): { lanes: readonly BranchLane[]; commits: readonly PlacedCommit[]; last: number } {
  const layout = (text: string, size: number) => layoutLiteralLabel(text, measurer, size, UNLIMITED_WIDTH)
  const lanes = model.lanes.map((name): BranchLane => {
    const label = layout(settings.showBranches ? name : '', settings.branchFontSize)
    return {
      name,
      label,
      extentBefore: COMMIT_DOT_RADIUS,
      extentAfter: COMMIT_DOT_RADIUS,
      across: 0,
      commitPositions: [],
    }
  })
  const laneIndexByBranch = new Map(model.lanes.map((name, lane) => [name, lane]))
  const isHorizontal = direction === 'LR'
  const placedCommits = new Map<string, PlacedCommit>()
  let previous: PlacedCommit | undefined
  let lastPosition = 0
  for (const commit of model.commits.values()) {
    const isLabeled =
      commit.type !== CommitType.CHERRY_PICK && (commit.type !== CommitType.MERGE || commit.customId)
    const label =
      settings.showCommitLabel && isLabeled ? layout(commit.label, settings.commitFontSize) : undefined
    const tags = commit.tags
      .map(tag => layout(tag, settings.commitFontSize))
      .filter(({ lines }) => lines.length > 0)
    const size = measureCommit(label, tags, isHorizontal, settings.rotateCommitLabel)
    const lane = lanes[laneIndexByBranch.get(commit.branch)!]!
    lane.extentBefore = Math.max(lane.extentBefore, isHorizontal ? size.tagsExtent : size.labelExtent)
    lane.extentAfter = Math.max(lane.extentAfter, isHorizontal ? size.labelExtent : size.tagsExtent)

    const laneIndex = laneIndexByBranch.get(commit.branch)!
    const parents = commit.parents.map((id, index) => ({
      parent: placedCommits.get(id)!,
      isFirst: index === 0,
    }))
    const hasEdgeFromAbove = parents.some(({ parent }) => parent.lane < laneIndex)
    const clearance = isHorizontal && size.halfTagLength > 0 && hasEdgeFromAbove ? size.halfTagLength + 4 : 0
    const positionAfter = ({ halfLength, along }: PlacedCommit) =>
      along +
      Math.max(
        COMMIT_STEP,
        halfLength + size.halfLength + MIN_GAP,
        clearance && halfLength + MAX_LANE_CHANGE_CURVE_LENGTH + clearance,
      )
    let along = previous ? positionAfter(previous) : 0
    if (settings.parallelCommits)
      along = parents.reduce((max, { parent }) => Math.max(max, positionAfter(parent)), 0)
    previous = {
      commit,
      lane: laneIndex,
      along,
      label,
      tags,
      halfLength: size.halfLength,
      clearance,
      parents,
    }
    placedCommits.set(commit.id, previous)
    lane.commitPositions.push(along)
    lastPosition = Math.max(lastPosition, along)
  }
  placeLanes(lanes, isHorizontal)
  return { lanes, commits: [...placedCommits.values()], last: lastPosition }
}

interface CommitSize {
  halfLength: number
  halfTagLength: number
  /** How far the commit extends across its lane: on the side of its tags, and on the side of its label. */
  tagsExtent: number
  labelExtent: number
}

function measureCommit(
  label: LabelBlock | undefined,
  tags: readonly LabelBlock[],
  isHorizontal: boolean,
  isRotated: boolean,
): CommitSize {
  let [tagSize, stackLength] = [0, 0]
  for (const tag of tags) {
    tagSize = Math.max(tagSize, isHorizontal ? tagBoxWidth(tag) : tag.height)
    stackLength += isHorizontal ? tag.height + 3 : tagBoxWidth(tag) + 4
  }
  let [labelSize, labelReach] = [0, 0]
  if (label?.lines.length) {
    const { width, height } = label
    if (isRotated) labelReach = 3 + (width + height) * Math.SQRT1_2
    else {
      labelSize = isHorizontal ? width : height
      labelReach = 6 + (isHorizontal ? height : width)
    }
  }
  return {
    halfLength: Math.max(COMMIT_DOT_RADIUS, tagSize / 2, labelSize / 2),
    halfTagLength: tagSize / 2,
    tagsExtent: COMMIT_DOT_RADIUS + (stackLength > 0 ? COMMIT_TO_TAG_GAP + stackLength : 0),
    labelExtent: COMMIT_DOT_RADIUS + labelReach,
  }
}

function placeLanes(lanes: readonly BranchLane[], isHorizontal: boolean): void {
  let previous: BranchLane | undefined
  for (const lane of lanes) {
    const { label } = lane
    const half = isHorizontal ? label.height / 2 + 2 : label.width / 2 + 8
    if (label.lines.length > 0) {
      lane.extentBefore = Math.max(lane.extentBefore, half)
      lane.extentAfter = Math.max(lane.extentAfter, half)
    }
    if (previous)
      lane.across = previous.across + Math.max(LANE_STEP, previous.extentAfter + lane.extentBefore + MIN_GAP)
    lane.commitPositions.sort((a, b) => a - b)
    previous = lane
  }
}
