// Shelves by the names of categories, however those are written: "Developer Tools" and "developer-tools" are one.
import type { ShelfKey } from './records'

export class ShelvesByCategory {
  /** As they were written. Thousands of items come with the same few. */
  private readonly known = new Map<string, ShelfKey | null>()
  private readonly shelves: ReadonlyMap<string, ShelfKey>

  constructor(shelves: readonly (readonly [ShelfKey, readonly string[]])[]) {
    this.shelves = new Map(
      shelves.flatMap(([shelf, keys]) => keys.map((key): [string, ShelfKey] => [key, shelf])),
    )
  }

  of(category: string): ShelfKey | null {
    const known = this.known.get(category)
    if (known !== undefined) return known
    const shelf = this.shelves.get(category.trim().toLowerCase().replace(/\s+/g, '-')) ?? null
    if (this.known.size >= MOST_KNOWN) this.known.clear()
    this.known.set(category, shelf)
    return shelf
  }
}

const MOST_KNOWN = 1000
