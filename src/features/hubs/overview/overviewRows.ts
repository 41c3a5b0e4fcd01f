// The lines of the page that a hub's overview shows: what is folded shows its heading only.
import type { HubOverview } from '@/tarn/methods/projectHubs'
import type { LibraryItem } from '@/tarn/tarnbots/libraryItems'
import {
  matchesQuery,
  type OverviewSection,
  type OverviewThread,
  pullSections,
  type ThreadWithPull,
  threadSections,
} from './sections'

export type OverviewTab = 'threads' | 'library' | 'pulls'

/**
 * A union without a tag: check which of `section`, `thread`, `pull` or `file` is present. Prefixes
 * in the keys keep items apart from headings, which use the key of their section.
 */
export type OverviewRow =
  | { key: string; section: OverviewSection; isOpen: boolean }
  | { key: string; thread: OverviewThread; isFaded: boolean }
  | { key: string; pull: ThreadWithPull }
  | { key: string; file: LibraryItem }

interface Page {
  tab: OverviewTab
  threads: HubOverview['threads']
  files: readonly LibraryItem[]
  query: string
  /**
   * Holds section keys such as `idle` or `pr:open`, not row keys. The library has no sections and
   * ignores it.
   */
  folded: ReadonlySet<string>
}

export function overviewRows({ tab, threads, files, query, folded }: Page): OverviewRow[] {
  // Puts each heading before its threads. Sections arrive already searched and without empty ones,
  // so a query that matches nothing gives no rows at all, not even headings.
  const listed = <Thread extends OverviewThread>(
    sections: OverviewSection<Thread>[],
    rowOf: (thread: Thread, isFaded: boolean) => OverviewRow,
  ) =>
    sections.flatMap((section): OverviewRow[] => {
      const { key, isFaded } = section
      const isOpen = !folded.has(key)
      // The heading carries the whole section even when folded. With `idle` folded and two idle
      // chats, one row results, and its `section.threads.length` is still 2.
      const heading = { key, section, isOpen }
      return isOpen ? [heading, ...section.threads.map(thread => rowOf(thread, isFaded))] : [heading]
    })
  switch (tab) {
    case 'threads':
      return listed(threadSections(threads, query), (thread, isFaded) => ({
        key: `thread:${thread.id}`,
        thread,
        isFaded,
      }))
    case 'pulls':
      return listed(pullSections(threads, query), pull => ({ key: `pull:${pull.id}`, pull }))
    case 'library':
      // Searches the name alone, not the path, and keeps the given order.
      return files
        .filter(({ name }) => matchesQuery(query, name))
        .map(file => ({ key: `file:${file.id}`, file }))
  }
}
