// The groups that stand behind edges, labels and titles, and how these stay readable on a fill of the user's.
import type { LayoutNode } from '../layout/cluster/records.ts'
import type { FilledRegion } from '../svg/regions.ts'
import { type Ground, groundOf, hasVisibleFill } from '../svg/style.ts'

export interface Grounds {
  /** The groups that the user filled. */
  filled: FilledRegion[]
  /** All groups. */
  all: FilledRegion[]
}

export const noGrounds = (): Grounds => ({ filled: [], all: [] })

export function addGround(grounds: Grounds, box: FilledRegion['box'], shape: string): void {
  const region = { box, shape }
  grounds.all.push(region)
  if (hasVisibleFill(shape)) grounds.filled.push(region)
}

export function boxEdges({ x, y, w, h }: LayoutNode): FilledRegion['box'] {
  return [x - w / 2, y - h / 2, x + w / 2, y + h / 2]
}

/** The ground of the innermost group at a point. */
export function groundAt(x: number, y: number, { all, filled }: Grounds, text?: string): Ground | undefined {
  if (filled.length === 0) return undefined
  let innermost: FilledRegion | undefined
  let leastArea = Number.POSITIVE_INFINITY
  for (const region of all) {
    const [x0, y0, x1, y1] = region.box
    const area = (x1 - x0) * (y1 - y0)
    if (x < x0 || x > x1 || y < y0 || y > y1 || area >= leastArea) continue
    innermost = region
    leastArea = area
  }
  return innermost && groundOf(innermost.shape, text)
}
