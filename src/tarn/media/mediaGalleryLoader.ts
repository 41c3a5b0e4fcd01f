// The pictures and videos that the media service has made, page by page, as the gallery shows them.
import type { Stop } from '../clock'
import { Listeners } from '../listeners'
import type { MediaJob } from './jobs'
import type { MediaClient } from './mediaClient'
import { listMediaHistory } from './mediaHistory'

export type MediaFilter = 'all' | 'image' | 'video'

/** The first page, the first page again while the old ones stay, the next one, or only what is new. */
type GalleryLoadKind = 'first' | 'refresh' | 'more' | 'news'

interface MediaGalleryState {
  filter: MediaFilter
  /** The newest first. They stay when a load fails. */
  jobs: readonly MediaJob[]
  loading: GalleryLoadKind | null
  failure: unknown
}

export class MediaGalleryLoader {
  private state: MediaGalleryState = { filter: 'all', jobs: [], loading: 'first', failure: null }
  private cursor: string | null = null
  private isNextPagePending = false
  private currentLoad: AbortController | null = null
  private readonly listeners = new Listeners()
  private readonly client: MediaClient

  constructor(client: MediaClient) {
    this.client = client
  }

  readonly subscribe = (listener: () => void): Stop => this.listeners.add(listener)
  readonly snapshot = (): MediaGalleryState => this.state

  /** Loads until the stop is called. */
  readonly open = (): Stop => {
    void this.loadJobs('first')
    return () => this.currentLoad?.abort()
  }

  readonly setFilter = (filter: MediaFilter): void => {
    if (filter === this.state.filter) return
    // Were the page to fail, pictures would stand among the videos.
    this.cursor = null
    this.updateState({ filter, jobs: [] })
    void this.loadJobs('first')
  }

  readonly retry = (): void => void this.loadJobs(this.state.jobs.length > 0 ? 'refresh' : 'first')

  readonly refresh = (): void => void this.loadJobs('refresh')

  /**
   * A page that is added to a list which is just being replaced would go missing. It comes afterwards: the end of a
   * list that looks the same again is not reached a second time.
   */
  readonly loadMore = (): void => {
    const { loading } = this.state
    if (loading === 'refresh') this.isNextPagePending = true
    else if (this.cursor && (!loading || loading === 'news')) void this.loadJobs('more')
  }

  /** For who was away for a moment, or whose computer was, and wants to find his place again. */
  readonly loadNewJobs = (): void => {
    const { jobs, failure, loading } = this.state
    if (failure && jobs.length === 0) this.retry()
    else if (!loading) void this.loadJobs('news')
  }

  private async loadJobs(loadKind: GalleryLoadKind): Promise<void> {
    this.currentLoad?.abort()
    const controller = new AbortController()
    this.currentLoad = controller
    // The page that failed comes once the computer has answered again.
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
      // News that reach back to what is listed only come on top of it.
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

/** Each job once, as it was told last. */
function sortNewestFirst(jobs: readonly MediaJob[]): MediaJob[] {
  const latest = new Map(jobs.map(job => [job.jobId, job]))
  const dated = [...latest.values()].map(job => ({ job, at: Date.parse(job.createdAt) || 0 }))
  dated.sort((one, other) => other.at - one.at || (one.job.jobId < other.job.jobId ? 1 : -1))
  return dated.map(({ job }) => job)
}
