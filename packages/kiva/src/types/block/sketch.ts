// Ways that were found before gaps grew for them lead through the same gaps afterwards.
import { firstFrom } from '../../layout/wayGrid.ts'
import type { Area } from '../../layout/ways.ts'

export interface Sketch {
  /** Of blocks and groups, as they stood. */
  areas: readonly Area[]
  /** Of each edge that was led. */
  ways: readonly (readonly number[] | undefined)[]
}

/** `areas` are the same ones, where they stand now. */
export function movedWays({ areas: old, ways }: Sketch, areas: readonly Area[]): Sketch['ways'] {
  const movers = [0, 1].map(axis => {
    const sides = new Map<number, number>()
    old.forEach((area, index) => {
      for (const side of [axis, axis + 2]) sides.set(area[side]!, areas[index]![side]!)
    })
    const known = new Float64Array([...sides.keys()]).sort()
    const places = known.map(side => sides.get(side)!)
    const moved = (at: number) => {
      const next = firstFrom(known, at)
      if (known[next] === at) return places[next]!
      if (next === 0) return at + places[0]! - known[0]!
      if (next === known.length) return at + places[next - 1]! - known[next - 1]!
      const share = (at - known[next - 1]!) / (known[next]! - known[next - 1]!)
      return places[next - 1]! + share * (places[next]! - places[next - 1]!)
    }
    // Both ends of a stretch have one of their coordinates in common.
    let [last, place] = [Number.NaN, 0]
    return (at: number) => {
      if (at !== last) {
        last = at
        place = moved(at)
      }
      return place
    }
  })
  return ways.map(way => way?.map((at, index) => movers[index % 2]!(at)))
}
