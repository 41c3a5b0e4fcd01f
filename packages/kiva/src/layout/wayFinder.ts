// Finds lines a way past what stands between their ends, in level and upright stretches.
import { PlainWays } from './plainWays.ts'
import { SearchedWays } from './searchedWays.ts'
import { FORCED, WayGrid } from './wayGrid.ts'
import type { Area, Door, Ends } from './ways.ts'

export class WayFinder {
  private readonly grid: WayGrid
  private readonly plain: PlainWays
  /** Most drawings need no search. */
  private searched: SearchedWays | undefined

  /** `doors` are all that will be asked for. Groups hold those that come after them. */
  constructor(
    boxes: readonly Area[],
    groups: readonly Area[],
    doors: readonly Door[],
    titles: readonly Area[] = [],
  ) {
    this.grid = new WayGrid(boxes, groups, doors, titles)
    this.plain = new PlainWays(this.grid)
  }

  /** Keeps later lines off this one, and says whether it runs on another. Steep slants are left out. */
  take(points: readonly number[], ends: Ends): boolean {
    return this.grid.take(points, ends)
  }

  /** x and y in turn, from door to door. Nothing where boxes leave no way at all. */
  find(from: readonly Door[], to: readonly Door[], ends: Ends): number[] | undefined {
    const { grid, plain } = this
    grid.askFor(ends, from[0]!, to[0]!)
    const [starts, targets] = [grid.entries(from), grid.entries(to)]
    if (starts.length === 0 || targets.length === 0) return undefined
    const way = plain.find(starts, targets, FORCED)
    if (way) return way
    this.searched ??= new SearchedWays(grid)
    // Through a group or on another line is still better than through a box.
    return (
      this.searched.find(starts, targets) ??
      plain.find(starts, targets, Number.POSITIVE_INFINITY) ??
      this.searched.findAtLast(starts, targets)
    )
  }
}
