// Rows of the selected tab in a hub's overview. A collapsed section consists of its heading only.
import type { HubOverview } from '@/tarn/methods/projectHubMethods'
import type { LibraryItem } from '@/tarn/tarnbots/agentLibrary'
import {
  groupPullRequestsIntoSections,
  groupThreadsIntoSections,
  type HubOverviewThread,
  type HubThreadSection,
  matchesQuery,
  type ThreadWithPullRequest,
} from './hubThreadSections'

/**
 * Names the list that `buildHubOverviewRows` builds. Its `switch` has a branch for each of the
 * three values and no default, so a new tab needs a branch there too.
 */
export type HubOverviewTab = 'threads' | 'library' | 'pulls'

/**
 * The variants have no common tag. A reader tells them apart by the property that is present, for
 * example `'section' in row` for a heading. Headings use the bare section key, while the other
 * keys start with `thread:`, `pull:` or `file:`, so a heading and an item don't collide in one
 * list.
 */
export type HubOverviewRow =
  | { key: string; section: HubThreadSection; isOpen: boolean }
  | { key: string; thread: HubOverviewThread; isFaded: boolean }
  | { key: string; pull: ThreadWithPullRequest }
  | { key: string; file: LibraryItem }

interface OverviewRowsOptions {
  tab: HubOverviewTab
  threads: HubOverview['threads']
  files: readonly LibraryItem[]
  query: string
  collapsedKeys: ReadonlySet<string>
}

export function buildHubOverviewRows({
  tab,
  threads,
  files,
  query,
  collapsedKeys,
}: OverviewRowsOptions): HubOverviewRow[] {
  // Generic so that the callback for pull requests still receives threads whose `pr` is known not
  // to be null.
  const sectionRows = <Thread extends HubOverviewThread>(
    sections: HubThreadSection<Thread>[],
    toRow: (thread: Thread, isFaded: boolean) => HubOverviewRow,
  ) =>
    sections.flatMap((section): HubOverviewRow[] => {
      const { key, isFaded } = section
      // The set names what is closed, so a section whose key isn't in it, such as one that has
      // just appeared, starts open.
      const isOpen = !collapsedKeys.has(key)
      const heading = { key, section, isOpen }
      return isOpen ? [heading, ...section.threads.map(thread => toRow(thread, isFaded))] : [heading]
    })
  switch (tab) {
    case 'threads':
      return sectionRows(groupThreadsIntoSections(threads, query), (thread, isFaded) => ({
        key: `thread:${thread.id}`,
        thread,
        isFaded,
      }))
    case 'pulls':
      return sectionRows(groupPullRequestsIntoSections(threads, query), pull => ({
        key: `pull:${pull.id}`,
        pull,
      }))
    case 'library':
      // Files have no headings, so `collapsedKeys` has no effect here. They keep the order in
      // which they were passed.
      return files
        .filter(({ name }) => matchesQuery(query, name))
        .map(file => ({ key: `file:${file.id}`, file }))
  }
}
