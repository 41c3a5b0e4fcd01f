// Loads the pictures and videos of the media service for the gallery, page by page.
import type { Stop } from '../clock'
import { ListenerSet } from '../listeners'
import type { MediaClient } from './mediaClient'
import type { MediaJob } from './mediaGenerationShapes'
import { listMediaHistory } from './mediaHistory'

export type MediaFilter = 'all' | 'image' | 'video'

/**
 * "first" loads the first page, "refresh" loads it again while the old list stays visible, "more" loads the next page,
 * and "news" loads only new jobs.
 */
type GalleryLoadKind = 'first' | 'refresh' | 'more' | 'news'

interface MediaGalleryState {
  filter: MediaFilter
  /** Newest first. The list stays as it is when loading fails. */
  jobs: readonly MediaJob[]
  loading: GalleryLoadKind | null
  failure: unknown
}

export class MediaGalleryLoader {
  private state: MediaGalleryState = { filter: 'all', jobs: [], loading: 'first', failure: null }
  private cursor: string | null = null
  private isNextPagePending = false
  private currentLoad: AbortController | null = null
  private readonly listeners = new ListenerSet()
  private readonly client: MediaClient

  constructor(client: MediaClient) {
    this.client = client
  }

  readonly subscribe = (listener: () => void): Stop => this.listeners.add(listener)
  readonly snapshot = (): MediaGalleryState => this.state

  /** Starts loading. The returned function cancels it. */
  readonly open = (): Stop => {
    void this.loadPage('first')
    return () => this.currentLoad?.abort()
  }

  readonly setFilter = (filter: MediaFilter): void => {
    if (filter === this.state.filter) return
    // Reset the cursor. If the first page can't be loaded, the next page would otherwise continue the old list, and add
    // pictures to the list of videos.
    this.cursor = null
    this.updateState({ filter, jobs: [] })
    void this.loadPage('first')
  }

  readonly retry = (): void => void this.loadPage(this.state.jobs.length > 0 ? 'refresh' : 'first')

  readonly refresh = (): void => void this.loadPage('refresh')

  /** Loads the next page. During a refresh, the page is loaded afterwards, because the refresh replaces the list. */
  readonly loadMore = (): void => {
    const { loading } = this.state
    if (loading === 'refresh') this.isNextPagePending = true
    else if (this.cursor && (!loading || loading === 'news')) void this.loadPage('more')
  }

  /** Loads new jobs after the user or the connection has returned. The user stays at the same position in the list. */
  readonly loadNewJobs = (): void => {
    const { jobs, failure, loading } = this.state
    if (failure && jobs.length === 0) this.retry()
    else if (!loading) void this.loadPage('news')
  }

  private async loadPage(loadKind: GalleryLoadKind): Promise<void> {
    this.currentLoad?.abort()
    const controller = new AbortController()
    this.currentLoad = controller
    // If the next page is still pending, it is loaded after the new jobs. Any other kind of load cancels it.
    this.isNextPagePending = loadKind === 'news' && this.isNextPagePending
    const { filter, jobs, failure: previousFailure } = this.state
    this.updateState({ loading: loadKind, failure: null })
    try {
      const page = await listMediaHistory(this.client, {
        ...(filter !== 'all' && { kind: filter }),
        ...(loadKind === 'more' && { cursor: this.cursor }),
        signal: controller.signal,
      })
      if (controller.signal.aborted) return
      const isListed = ({ jobId }: MediaJob) => jobs.some(job => job.jobId === jobId)
      // Add new jobs to the list only if their page overlaps with it. Otherwise, jobs in between are missing, so the
      // page replaces the list.
      const isMerged = loadKind === 'more' || (loadKind === 'news' && page.jobs.some(isListed))
      if (loadKind === 'more' || !isMerged) this.cursor = page.nextCursor
      this.updateState({
        loading: null,
        jobs: sortNewestFirst(isMerged ? [...jobs, ...page.jobs] : page.jobs),
      })
      if (this.isNextPagePending) this.loadMore()
    } catch (failure) {
      if (controller.signal.aborted) return
      this.isNextPagePending ||= loadKind === 'more'
      this.updateState({ loading: null, failure: loadKind === 'news' ? previousFailure : failure })
    }
  }

  private updateState(change: Partial<MediaGalleryState>): void {
    this.state = { ...this.state, ...change }
    this.listeners.notify()
  }
}

/** Sorts the jobs by date, newest first. If a job is contained several times, only its latest version is returned. */
function sortNewestFirst(jobs: readonly MediaJob[]): MediaJob[] {
  const latest = new Map(jobs.map(job => [job.jobId, job]))
  const dated = [...latest.values()].map(job => ({ job, at: Date.parse(job.createdAt) || 0 }))
  dated.sort((one, other) => other.at - one.at || (one.job.jobId < other.job.jobId ? 1 : -1))
  return dated.map(({ job }) => job)
}
