// Writes the lines between commits. They are straight within a lane, and have a bend where they change to another lane.
import { seriesColor } from '../../drawing/colors.ts'
import { CommitType } from './gitRepository.ts'
import { type BranchLane, MAX_LANE_CHANGE_CURVE_LENGTH, type PlacedCommit } from './placeCommits.ts'

/** Formats a point for an SVG path. */
type FormatPoint = (along: number, across: number) => string

/** Lines within a lane are drawn on top of lines between lanes. */
export function writeEdges(
  commits: readonly PlacedCommit[],
  lanes: readonly BranchLane[],
  formatPoint: FormatPoint,
): string {
  let [between, within] = ['', '']
  for (const commit of commits)
    for (const { parent, isFirst } of commit.parents) {
      const start = `M${formatPoint(parent.along, lanes[parent.lane]!.across)}`
      if (parent.lane === commit.lane) {
        const end = formatPoint(commit.along, lanes[commit.lane]!.across)
        within += `<path class="kiva-edge" d="${start}L${end}" stroke="${seriesColor(commit.lane)}"/>`
        continue
      }
      const isMerge = !isFirst && commit.commit.type === CommitType.MERGE
      const isPick = !isFirst && !isMerge
      const kind = (isMerge && ' kiva-edge-merge') || (isPick && ' kiva-edge-cherry-pick') || ''
      between +=
        `<path class="kiva-edge${kind}" d="${start}${laneChangePath(parent, commit, lanes, isMerge, formatPoint)}" ` +
        `stroke="${seriesColor(isMerge ? parent.lane : commit.lane)}"${isPick ? ' stroke-dasharray="4 3"' : ''}/>`
    }
  return between + within
}

function laneChangePath(
  parent: PlacedCommit,
  commit: PlacedCommit,
  lanes: readonly BranchLane[],
  isMerge: boolean,
  formatPoint: FormatPoint,
): string {
  const [from, to] = [parent.along, commit.along]
  const [source, target] = [lanes[parent.lane]!, lanes[commit.lane]!]
  /**
   * Returns a curve from one lane to another. `start` and `end` are positions along the lanes, `fromAcross` and
   * `toAcross` are positions across them.
   */
  const curveAcross = (start: number, end: number, fromAcross: number, toAcross: number) => {
    const middle = (start + end) / 2
    return `C${formatPoint(middle, fromAcross)} ${formatPoint(middle, toAcross)} ${formatPoint(end, toAcross)}`
  }
  if (!isMerge && !hasCommitBetween(target, from, to)) {
    const end = from + Math.min(MAX_LANE_CHANGE_CURVE_LENGTH, to - from)
    return `${curveAcross(from, end, source.across, target.across)}L${formatPoint(to, target.across)}`
  }

  const positionBeforeTags = to - commit.clearance
  const entry = parent.lane < commit.lane && positionBeforeTags > from ? positionBeforeTags : to
  let track = source.across
  let radius = Math.min(MAX_LANE_CHANGE_CURVE_LENGTH, entry - from)
  let path = ''
  // Other commits are in the way, on the parent's lane or on the commit's lane. Run next to the commit's lane instead,
  // where there is always space.
  if (!isMerge || hasCommitBetween(source, from, to)) {
    const isBelow = source.across > target.across
    track = isBelow ? target.across + target.extentAfter + 4 : target.across - target.extentBefore - 4
    radius = Math.min(MAX_LANE_CHANGE_CURVE_LENGTH, (entry - from) / 2)
    path = curveAcross(from, from + radius, source.across, track)
  }
  path += `L${formatPoint(entry - radius, track)}${curveAcross(entry - radius, entry, track, target.across)}`
  return entry < to ? `${path}L${formatPoint(to, target.across)}` : path
}

function hasCommitBetween({ commitPositions }: BranchLane, low: number, high: number): boolean {
  let [from, to] = [0, commitPositions.length]
  while (from < to) {
    const middle = (from + to) >> 1
    if (commitPositions[middle]! > low) to = middle
    else from = middle + 1
  }
  return from < commitPositions.length && commitPositions[from]! < high
}
