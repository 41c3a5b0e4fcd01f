// What the pages of a hub's overview list: its chats by how they stand, its pull requests, its files.
import type { TextKey } from '@/i18n'
import { asSearched } from '@/i18n/asSearched'
import { HUB_THREAD_STATES, type HubThreadState } from '@/tarn/hubs/hubs'
import type { PullRequest } from '@/tarn/live/records'
import type { HubOverview } from '@/tarn/methods/projectHubs'

export type OverviewThread = HubOverview['threads'][number]
export type ThreadWithPull = OverviewThread & { pr: PullRequest }

export interface OverviewSection<Thread = OverviewThread> {
  /** Folded under this name, for as long as the screen is open. */
  key: string
  title: TextKey
  /** Nothing is to be done about it. */
  isFaded: boolean
  threads: Thread[]
}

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

/** A state that the phone doesn't know, such as a draft's, is not done with. */
const pullStateOf = ({ state }: PullRequest) => PULL_STATES.find(known => known === state) ?? 'open'

export const isQuiet = (state: HubThreadState) => state === 'idle' || state === 'resolved'

/** Blank words match everything. */
export function matchesQuery(query: string, ...texts: readonly string[]): boolean {
  const wanted = asSearched(query.trim())
  return wanted === '' || texts.some(text => asSearched(text).includes(wanted))
}

/** What the user pinned stands apart, whatever its state. */
export function threadSections(threads: readonly OverviewThread[], query: string): OverviewSection[] {
  const shown = threads.filter(({ title, preview }) => matchesQuery(query, title, preview))
  return withThreads([
    { key: 'pinned', title: 'Pinned', isFaded: false, threads: shown.filter(({ pinned }) => pinned) },
    ...HUB_THREAD_STATES.map(state => ({
      key: state,
      title: THREAD_SECTION_LABELS[state],
      isFaded: isQuiet(state),
      threads: shown.filter(thread => !thread.pinned && thread.state === state),
    })),
  ])
}

export function pullSections(
  threads: readonly OverviewThread[],
  query: string,
): OverviewSection<ThreadWithPull>[] {
  const shown = threads.filter(
    (thread): thread is ThreadWithPull =>
      thread.pr !== null && matchesQuery(query, thread.pr.title, thread.title, `#${thread.pr.number}`),
  )
  return withThreads(
    PULL_STATES.map(state => ({
      key: `pr:${state}`,
      title: PULL_SECTION_LABELS[state],
      isFaded: false,
      threads: shown.filter(({ pr }) => pullStateOf(pr) === state),
    })),
  )
}

const withThreads = <Thread>(sections: OverviewSection<Thread>[]) =>
  sections.filter(({ threads }) => threads.length > 0)
