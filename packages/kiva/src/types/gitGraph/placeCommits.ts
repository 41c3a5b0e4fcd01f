// Where the commits of a git graph stand: along their lanes in the order of their making, and the lanes beside each
// other. "Along" is to the right, or up or down; "across" is from lane to lane.
import type { TextMeasurer } from '../../contract/options.ts'
import type { LabelBlock } from '../../text/label.ts'
import { layoutLiteralLabel } from '../../text/layoutLabel.ts'
import type { GitDirection, GitGraphModel } from './parseGitGraph.ts'
import { CommitType, type GitCommit } from './repository.ts'
import type { GitGraphSettings } from './settings.ts'

export const DOT = 7
/** Between a dot and its tags. */
export const TAG_GAP = 6
/** The longest stretch along a lane in which an edge changes it. */
export const BEND = 36
const COMMIT_STEP = 44
const LANE_STEP = 44
const GAP = 8
const NO_WRAP = 4000

export interface Lane {
  name: string
  label: LabelBlock
  /** How far its commits reach towards the lanes before and after it. */
  before: number
  after: number
  across: number
  /** Where its commits stand, in ascending order. */
  stops: number[]
}

export interface PlacedCommit {
  commit: GitCommit
  lane: number
  along: number
  label?: LabelBlock
  tags: readonly LabelBlock[]
  /** Half the room that it takes along its lane. */
  half: number
  /** The room before it in which an edge from above would meet its tags. */
  clearance: number
  /** One that shares its id with an earlier commit may stand after its children. */
  parents: { at: PlacedCommit; isFirst: boolean }[]
}

export const tagBoxWidth = (tag: LabelBlock) => 11 + tag.width + 6

export function placeCommits(
  model: GitGraphModel,
  direction: GitDirection,
  settings: GitGraphSettings,
  measurer: TextMeasurer,
): { lanes: readonly Lane[]; commits: readonly PlacedCommit[]; last: number } {
  const layout = (text: string, size: number) => layoutLiteralLabel(text, measurer, size, NO_WRAP)
  const lanes = model.lanes.map((name): Lane => {
    const label = layout(settings.showBranches ? name : '', settings.branchSize)
    return { name, label, before: DOT, after: DOT, across: 0, stops: [] }
  })
  const laneOf = new Map(model.lanes.map((name, lane) => [name, lane]))
  const isLevel = direction === 'LR'
  const placed = new Map<string, PlacedCommit>()
  let previous: PlacedCommit | undefined
  let last = 0
  for (const commit of [...model.commits.values()].sort((a, b) => a.seq - b.seq)) {
    const isLabelled =
      commit.type !== CommitType.CHERRY_PICK && (commit.type !== CommitType.MERGE || commit.customId)
    const label = settings.showCommitLabel && isLabelled ? layout(commit.id, settings.commitSize) : undefined
    const tags = commit.tags
      .map(tag => layout(tag, settings.commitSize))
      .filter(({ lines }) => lines.length > 0)
    const room = measureCommit(label, tags, isLevel, settings.rotateCommitLabel)
    const lane = lanes[laneOf.get(commit.branch)!]!
    lane.before = Math.max(lane.before, isLevel ? room.tags : room.label)
    lane.after = Math.max(lane.after, isLevel ? room.label : room.tags)

    const own = laneOf.get(commit.branch)!
    const comesFromAbove = commit.parents.some(id => laneOf.get(model.commits.get(id)!.branch)! < own)
    const clearance = isLevel && room.tagHalf > 0 && comesFromAbove ? room.tagHalf + 4 : 0
    const spacingFrom = ({ half, along }: PlacedCommit) =>
      along + Math.max(COMMIT_STEP, half + room.half + GAP, clearance && half + BEND + clearance)
    let along = previous ? spacingFrom(previous) : 0
    if (settings.parallelCommits) {
      const earlier = commit.parents.flatMap(id => placed.get(id) ?? [])
      along = earlier.reduce((most, parent) => Math.max(most, spacingFrom(parent)), 0)
    }
    previous = { commit, lane: own, along, label, tags, half: room.half, clearance, parents: [] }
    placed.set(commit.id, previous)
    lane.stops.push(along)
    last = Math.max(last, along)
  }
  for (const { commit, parents } of placed.values())
    for (const [place, id] of commit.parents.entries())
      if (id !== commit.id) parents.push({ at: placed.get(id)!, isFirst: place === 0 })
  placeLanes(lanes, isLevel)
  return { lanes, commits: [...placed.values()], last }
}

interface CommitRoom {
  half: number
  tagHalf: number
  /** Across the lane, on the side of the tags and on that of the label. */
  tags: number
  label: number
}

function measureCommit(
  label: LabelBlock | undefined,
  tags: readonly LabelBlock[],
  isLevel: boolean,
  isTurned: boolean,
): CommitRoom {
  let [tagSize, stack] = [0, 0]
  for (const tag of tags) {
    tagSize = Math.max(tagSize, isLevel ? tagBoxWidth(tag) : tag.height)
    stack += isLevel ? tag.height + 3 : tagBoxWidth(tag) + 4
  }
  let [labelSize, reach] = [0, 0]
  if (label?.lines.length) {
    const { width, height } = label
    if (isTurned) reach = 3 + (width + height) * Math.SQRT1_2
    else {
      labelSize = isLevel ? width : height
      reach = 6 + (isLevel ? height : width)
    }
  }
  return {
    half: Math.max(DOT, tagSize / 2, labelSize / 2),
    tagHalf: tagSize / 2,
    tags: DOT + (stack > 0 ? TAG_GAP + stack : 0),
    label: DOT + reach,
  }
}

function placeLanes(lanes: readonly Lane[], isLevel: boolean): void {
  let previous: Lane | undefined
  for (const lane of lanes) {
    const { label } = lane
    const half = isLevel ? label.height / 2 + 2 : label.width / 2 + 8
    if (label.lines.length > 0) {
      lane.before = Math.max(lane.before, half)
      lane.after = Math.max(lane.after, half)
    }
    if (previous) lane.across = previous.across + Math.max(LANE_STEP, previous.after + lane.before + GAP)
    lane.stops.sort((a, b) => a - b)
    previous = lane
  }
}
