// Finds the section of the apps list for a category, regardless of how the category is written: "Developer Tools" and
// "developer-tools" are the same.
import type { AppSectionKey } from './appsListingTypes'

export class AppSectionFinder {
  /** Caches the section of each category name. Thousands of items share a few categories. */
  private readonly cache = new Map<string, AppSectionKey | null>()
  private readonly sections: ReadonlyMap<string, AppSectionKey>

  constructor(sections: readonly (readonly [AppSectionKey, readonly string[]])[]) {
    this.sections = new Map(
      sections.flatMap(([section, keys]) => keys.map((key): [string, AppSectionKey] => [key, section])),
    )
  }

  findSection(category: string): AppSectionKey | null {
    const cached = this.cache.get(category)
    if (cached !== undefined) return cached
    const section = this.sections.get(category.trim().toLowerCase().replace(/\s+/g, '-')) ?? null
    if (this.cache.size >= MAX_CACHED) this.cache.clear()
    this.cache.set(category, section)
    return section
  }
}

const MAX_CACHED = 1000
