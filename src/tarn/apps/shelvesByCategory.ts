// Shelves by the names of categories, however those are written: "Developer Tools" and "developer-tools" are one.
import type { AppShelfKey } from './records'

export class ShelvesByCategory {
  /** As they were written. Thousands of items come with the same few. */
  private readonly cache = new Map<string, AppShelfKey | null>()
  private readonly shelves: ReadonlyMap<string, AppShelfKey>

  constructor(shelves: readonly (readonly [AppShelfKey, readonly string[]])[]) {
    this.shelves = new Map(
      shelves.flatMap(([shelf, keys]) => keys.map((key): [string, AppShelfKey] => [key, shelf])),
    )
  }

  findShelf(category: string): AppShelfKey | null {
    const cached = this.cache.get(category)
    if (cached !== undefined) return cached
    const shelf = this.shelves.get(category.trim().toLowerCase().replace(/\s+/g, '-')) ?? null
    if (this.cache.size >= MAX_CACHED) this.cache.clear()
    this.cache.set(category, shelf)
    return shelf
  }
}

const MAX_CACHED = 1000
