// Looks after lines that moved with their ends along the sides of nodes: they may have come to lie on
// another line, or to drift over it.
import { firstFrom } from '../layout/boxRows.ts'
import type { LayoutLink } from '../layout/cluster/records.ts'
import type { MovedEnd } from './ends.ts'

/** Lines that run nearer to each other for longer look like one. */
const NEAR = 4
const MOST_SHARED = 20
/** A line that changes its place over a longer way looks straight, and like those that it crosses. */
const LONGEST_DRIFT = 160
/** From a node to the bend that leads back. */
const LEAD = 40

type Along = 0 | 1

/** Upright, or level. */
interface Leg {
  link: LayoutLink
  place: number
  start: number
  end: number
}

/** Such lines go back to where they ran, with a bend near their end. */
export function bendBack(moved: readonly MovedEnd[], links: readonly LayoutLink[]): void {
  if (moved.length === 0) return
  for (const each of moved.filter(isDrifting)) leadBack(each)
  const legs = [findLegs(links, 0), findLegs(links, 1)] as const
  const places = legs.map(all => all.map(({ place }) => place))
  const isOnAnother = (each: MovedEnd) => {
    const { route, at, step, along, across } = placeOf(each)
    const place = route[at + along]!
    const [a, b] = [route[at + across]!, route[at + each.run * step + across]!]
    const [start, end] = [Math.min(a, b), Math.max(a, b)]
    for (let index = firstFrom(places[along]!, place - NEAR); index < legs[along].length; index++) {
      const leg = legs[along][index]!
      if (leg.place > place + NEAR) return false
      const shared = Math.min(end, leg.end) - Math.max(start, leg.start)
      if (leg.link.route !== route && shared > MOST_SHARED) return true
    }
    return false
  }
  for (const each of moved.filter(isOnAnother)) leadBack(each)
}

/** Points may have been added since the end was moved. */
function placeOf({ end: { link, at, side } }: MovedEnd) {
  const { route } = link
  const along = side & 1 ? 1 : 0
  const across = along === 0 ? 1 : 0
  return at === 0
    ? ({ route, at, step: 3, along, across } as const)
    : ({ route, at: route.length - 3, step: -3, along, across } as const)
}

function isDrifting(each: MovedEnd): boolean {
  const { route, at, step, along, across } = placeOf(each)
  return (
    each.run === 0 &&
    Math.abs(route[at + along]! - each.from) >= 0.5 &&
    Math.abs(route[at + step + across]! - route[at + across]!) > LONGEST_DRIFT
  )
}

function findLegs(links: readonly LayoutLink[], along: Along): Leg[] {
  const legs: Leg[] = []
  for (const link of links) {
    const { route } = link
    for (let at = 0; at + 6 <= route.length; at += 3) {
      const place = route[at + along]!
      if (Math.abs(place - route[at + 3 + along]!) >= 0.5) continue
      const [a, b] = [route[at + 1 - along]!, route[at + 4 - along]!]
      if (Math.abs(a - b) > MOST_SHARED)
        legs.push({ link, place, start: Math.min(a, b), end: Math.max(a, b) })
    }
  }
  return legs.sort((a, b) => a.place - b.place)
}

function leadBack(each: MovedEnd): void {
  const { route, at, step, along, across } = placeOf(each)
  for (let index = 1; index <= each.run; index++) route[at + index * step + along] = each.from
  const way = route[at + step + across]! - route[at + across]!
  if (Math.abs(way) <= LEAD) return
  const bend = route.slice(at, at + 3)
  bend[along] = each.from
  bend[across]! += Math.sign(way) * LEAD
  route.splice(at === 0 ? 3 : at, 0, ...bend)
}
