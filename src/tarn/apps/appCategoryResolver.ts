// Finds the section of the apps list for a category, regardless of how the category is written: "Developer Tools" and
// "developer-tools" are the same.
import type { AppShelfKey } from './appsListingTypes'

export class AppCategoryResolver {
  /** Caches the section of each category name. Thousands of items share a few categories. */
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
