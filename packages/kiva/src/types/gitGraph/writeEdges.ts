// The lines between commits: straight within a lane, and with a bend where they change it.
import { seriesColor } from '../../drawing/colors.ts'
import { BEND, type Lane, type PlacedCommit } from './placeCommits.ts'
import { CommitType } from './repository.ts'

/** A place as SVG writes it. */
type PointWriter = (along: number, across: number) => string

/** Lines within a lane lie above those between lanes. */
export function writeEdges(
  commits: readonly PlacedCommit[],
  lanes: readonly Lane[],
  point: PointWriter,
): string {
  let [between, within] = ['', '']
  for (const commit of commits)
    for (const { at: parent, isFirst } of commit.parents) {
      const start = `M${point(parent.along, lanes[parent.lane]!.across)}`
      if (parent.lane === commit.lane) {
        const end = point(commit.along, lanes[commit.lane]!.across)
        within += `<path class="kiva-edge" d="${start}L${end}" stroke="${seriesColor(commit.lane)}"/>`
        continue
      }
      const isMerge = !isFirst && commit.commit.type === CommitType.MERGE
      const isPick = !isFirst && !isMerge
      const kind = (isMerge && ' kiva-edge-merge') || (isPick && ' kiva-edge-cherry-pick') || ''
      between +=
        `<path class="kiva-edge${kind}" d="${start}${changeLane(parent, commit, lanes, isMerge, point)}" ` +
        `stroke="${seriesColor(isMerge ? parent.lane : commit.lane)}"${isPick ? ' stroke-dasharray="4 3"' : ''}/>`
    }
  return between + within
}

function changeLane(
  parent: PlacedCommit,
  commit: PlacedCommit,
  lanes: readonly Lane[],
  isMerge: boolean,
  point: PointWriter,
): string {
  const [from, to] = [parent.along, commit.along]
  const [source, target] = [lanes[parent.lane]!, lanes[commit.lane]!]
  /** From one lane, or track beside it, to another. */
  const bend = (start: number, end: number, old: number, next: number) => {
    const middle = (start + end) / 2
    return `C${point(middle, old)} ${point(middle, next)} ${point(end, next)}`
  }
  if (to <= from) return bend(from, to, source.across, target.across)
  if (!isMerge && !hasCommitBetween(target, from, to)) {
    const end = from + Math.min(BEND, to - from)
    return `${bend(from, end, source.across, target.across)}L${point(to, target.across)}`
  }

  const early = to - commit.clearance
  const entry = parent.lane < commit.lane && early > from ? early : to
  let track = source.across
  let radius = Math.min(BEND, entry - from)
  let path = ''
  // The old lane is taken by others, or the new one is: beside the new one there is room.
  if (!isMerge || hasCommitBetween(source, from, to)) {
    const isBelow = source.across > target.across
    track = isBelow ? target.across + target.after + 4 : target.across - target.before - 4
    radius = Math.min(BEND, (entry - from) / 2)
    path = bend(from, from + radius, source.across, track)
  }
  path += `L${point(entry - radius, track)}${bend(entry - radius, entry, track, target.across)}`
  return entry < to ? `${path}L${point(to, target.across)}` : path
}

function hasCommitBetween({ stops }: Lane, low: number, high: number): boolean {
  let [from, to] = [0, stops.length]
  while (from < to) {
    const middle = (from + to) >> 1
    if (stops[middle]! > low) to = middle
    else from = middle + 1
  }
  return from < stops.length && stops[from]! < high
}
