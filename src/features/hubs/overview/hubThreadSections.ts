// Groups the chats and pull requests of a hub's overview into sections by their state.
import type { TextKey } from '@/i18n'
import { normalizeForSearch } from '@/i18n/normalizeForSearch'
import { HUB_THREAD_STATES, type HubThreadState } from '@/tarn/hubs/hubProjects'
import type { PullRequest } from '@/tarn/live/projectAndThreadRecords'
import type { HubOverview } from '@/tarn/methods/projectHubMethods'

export type HubOverviewThread = HubOverview['threads'][number]
export type ThreadWithPullRequest = HubOverviewThread & { pr: PullRequest }

export interface HubThreadSection<Thread = HubOverviewThread> {
  /** Identifies the section in the set of collapsed sections. */
  key: string
  title: TextKey
  /** True if these threads need no attention. Their rows are slightly transparent. */
  isFaded: boolean
  threads: Thread[]
}

/** "Landing" means that the chat's pull request is about to be merged. */
const THREAD_SECTION_LABELS: Readonly<Record<HubThreadState, TextKey>> = {
  waiting: 'Waiting on you',
  working: 'In progress',
  review: 'Ready for review',
  landing: 'Landing',
  idle: 'Idle',
  resolved: 'Resolved',
}

const PULL_SECTION_LABELS = { open: 'Open (pull requests)', merged: 'Merged', closed: 'Closed' } as const
type PullState = keyof typeof PULL_SECTION_LABELS
const PULL_STATES: readonly PullState[] = ['open', 'merged', 'closed']

/** States that the phone doesn't know, such as "draft", count as open. */
const pullStateOf = ({ state }: PullRequest) => PULL_STATES.find(known => known === state) ?? 'open'

export const isInactiveThreadState = (state: HubThreadState) => state === 'idle' || state === 'resolved'

/** An empty query matches everything. */
export function matchesQuery(query: string, ...texts: readonly string[]): boolean {
  const normalizedQuery = normalizeForSearch(query.trim())
  return normalizedQuery === '' || texts.some(text => normalizeForSearch(text).includes(normalizedQuery))
}

/** Pinned threads have their own section, regardless of their state. */
export function groupThreadsIntoSections(
  threads: readonly HubOverviewThread[],
  query: string,
): HubThreadSection[] {
  const matchingThreads = threads.filter(({ title, preview }) => matchesQuery(query, title, preview))
  return removeEmptySections([
    {
      key: 'pinned',
      title: 'Pinned',
      isFaded: false,
      threads: matchingThreads.filter(({ pinned }) => pinned),
    },
    ...HUB_THREAD_STATES.map(state => ({
      key: state,
      title: THREAD_SECTION_LABELS[state],
      isFaded: isInactiveThreadState(state),
      threads: matchingThreads.filter(thread => !thread.pinned && thread.state === state),
    })),
  ])
}

export function groupPullRequestsIntoSections(
  threads: readonly HubOverviewThread[],
  query: string,
): HubThreadSection<ThreadWithPullRequest>[] {
  const matchingThreads = threads.filter(
    (thread): thread is ThreadWithPullRequest =>
      thread.pr !== null && matchesQuery(query, thread.pr.title, thread.title, `#${thread.pr.number}`),
  )
  return removeEmptySections(
    PULL_STATES.map(state => ({
      key: `pr:${state}`,
      title: PULL_SECTION_LABELS[state],
      isFaded: false,
      threads: matchingThreads.filter(({ pr }) => pullStateOf(pr) === state),
    })),
  )
}

const removeEmptySections = <Thread>(sections: HubThreadSection<Thread>[]) =>
  sections.filter(({ threads }) => threads.length > 0)
