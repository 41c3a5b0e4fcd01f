// What a text says of its sets: which of them overlap, and which lie in others.
import type { Meeting, Pair } from './arrange.ts'
import type { VennCircle } from './circles.ts'
import { setKey, type VennSubset } from './model.ts'

/** Of the smaller radius: so much of it is seen in another circle, and as much outside. */
const LEAST_SEEN = 0.2

/** `wantedOf` is the distance that the sizes ask for, if the text joins these two. */
export function pairsOf(
  circles: readonly VennCircle[],
  wantedOf: (i: number, j: number) => number | undefined,
  gap: number,
): Pair[] {
  const pairs = pairsIn(circles.map((circle, at) => ({ circle, at }))).map(([first, second]): Pair => {
    const [a, b] = [first.circle, second.circle]
    const [inner, outer] = [Math.abs(a.r - b.r), a.r + b.r]
    const wanted = wantedOf(first.at, second.at)
    const seen = LEAST_SEEN * Math.min(a.r, b.r)
    if (wanted === undefined)
      return { a, b, least: outer + gap, most: Infinity, wanted: outer + gap, slack: gap / 2 }
    if (wanted <= inner) return { a, b, least: 0, most: inner, wanted, slack: 0 }
    return {
      a,
      b,
      least: Math.min(wanted, inner + seen),
      most: Math.max(wanted, outer - seen),
      wanted,
      slack: seen / 2,
    }
  })
  joinWhatHoldsOthers(circles, pairs)
  return pairs
}

export const isWithin = ({ a, b, most }: Pair) => most <= Math.abs(a.r - b.r)

/** What overlaps a set, or lies in it, does so with all that the set lies in. */
function joinWhatHoldsOthers(circles: readonly VennCircle[], pairs: readonly Pair[]): void {
  const pairOf = (a: VennCircle, b: VennCircle) =>
    pairs.find(pair => (pair.a === a && pair.b === b) || (pair.a === b && pair.b === a))!
  const fromSmallest = pairs.filter(isWithin).sort((one, other) => one.a.r + one.b.r - other.a.r - other.b.r)
  for (const { a, b } of fromSmallest) {
    const [small, large] = a.r < b.r ? [a, b] : [b, a]
    for (const other of circles) {
      if (other === small || other === large) continue
      const [joined, implied] = [pairOf(small, other), pairOf(large, other)]
      if (joined.most === Infinity || implied.most < Infinity) continue
      const isHeld = isWithin(joined) && other.r < small.r
      const most = isHeld ? large.r - other.r : large.r - small.r + joined.most
      Object.assign(implied, { least: 0, most, wanted: most, slack: 0 })
    }
  }
}

/**
 * Where two of three common parts have no size of their own, the three sets only meet where the text says so. Sizes say
 * by themselves what is left for all three.
 */
export function meetingsOf(
  circles: readonly VennCircle[],
  pairs: readonly Pair[],
  subsets: readonly VennSubset[],
  unsized: ReadonlySet<VennSubset>,
): Meeting[] {
  const byId = new Map(circles.map(circle => [circle.id, circle]))
  const meetings: Meeting[] = []
  const sized = new Set<string>()
  for (const subset of subsets) {
    const own = Array.from(new Set(subset.sets), id => byId.get(id)!)
    if (own.length > 2) meetings.push({ circles: own, isShared: true })
    else if (!unsized.has(subset)) sized.add(setKey(subset.sets))
  }
  const shared = meetings.map(meeting => new Set(meeting.circles))
  const crossing = new Map(circles.map(circle => [circle, new Set<VennCircle>()]))
  for (const pair of pairs)
    if (pair.most < Infinity && !isWithin(pair)) {
      crossing.get(pair.a)!.add(pair.b)
      crossing.get(pair.b)!.add(pair.a)
    }
  const crossAll = (own: readonly VennCircle[]) =>
    circles.filter(circle => own.every(other => crossing.get(other)!.has(circle)))
  for (const { a, b } of pairs)
    for (const c of crossing.get(a)!.has(b) ? crossAll([a, b]) : []) {
      const three = [a, b, c]
      if (circles.indexOf(c) < circles.indexOf(b)) continue
      const isSized = pairsIn(three).every(two => sized.has(setKey(two.map(({ id }) => id).sort())))
      const isWritten = (all: readonly VennCircle[]) =>
        shared.some(own => all.filter(circle => own.has(circle)).length > 2)
      // Of four that all cross each other, some three always meet.
      const isDrawable = crossAll(three).every(fourth => isWritten([...three, fourth]))
      if (!isSized && isDrawable && !isWritten(three)) meetings.push({ circles: three, isShared: false })
    }
  return meetings
}

const pairsIn = <T>(all: readonly T[]) => all.flatMap((a, i) => all.slice(i + 1).map(b => [a, b] as const))
