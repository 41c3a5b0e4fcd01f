// Tells whether lines that travel far between two ranks cross each other, as those of several actors do: side by side as
// they are, nobody sees which of them goes where.
import { isSideways } from '../../layout/cluster/geometry.ts'
import type { Direction, LayoutLink } from '../../layout/cluster/records.ts'

/** So many times further along the ranks than from one to the next. */
const FAR = 2

/** What a line travels from one rank to the next. */
interface Slant extends Pick<LayoutLink, 'src' | 'dst'> {
  low: number
  high: number
  /** Along the rank, at both. */
  from: number
  to: number
}

export function crossFlat(links: readonly LayoutLink[], direction: Direction): boolean {
  const slants = links.flatMap(link => slantsOf(link, isSideways(direction) ? 1 : 0))
  return slants.some((slant, index) => {
    for (let next = index + 1; next < slants.length; next++) if (cross(slant, slants[next]!)) return true
    return false
  })
}

function slantsOf({ src, dst, route }: LayoutLink, along: 0 | 1): Slant[] {
  const slants: Slant[] = []
  const across = 1 - along
  for (let at = 0; at + 5 < route.length; at += 3) {
    const low = route[at + across]!
    const high = route[at + 3 + across]!
    const from = route[at + along]!
    const to = route[at + 3 + along]!
    if (low === high || Math.abs(to - from) <= FAR * Math.abs(high - low)) continue
    slants.push(
      low < high ? { src, dst, low, high, from, to } : { src, dst, low: high, high: low, from: to, to: from },
    )
  }
  return slants
}

/** Whether they do, and run the same way. */
function cross(a: Slant, b: Slant): boolean {
  if (a.src === b.src || a.dst === b.dst || a.from < a.to !== b.from < b.to) return false
  const low = Math.max(a.low, b.low)
  const high = Math.min(a.high, b.high)
  return low < high && placeAt(a, low) < placeAt(b, low) !== placeAt(a, high) < placeAt(b, high)
}

const placeAt = ({ low, high, from, to }: Slant, at: number) =>
  from + ((to - from) * (at - low)) / (high - low)
