// The pictures and videos that the media service has made, page by page, as the gallery shows them.
import type { Stop } from '../clock'
import { Listeners } from '../listeners'
import type { MediaJob } from './jobs'
import type { MediaClient } from './mediaClient'
import { listMediaHistory } from './mediaHistory'

export type MediaFilter = 'all' | 'image' | 'video'

/** The first page, the first page again while the old ones stay, the next one, or only what is new. */
type Load = 'first' | 'refresh' | 'more' | 'news'

interface MediaGalleryState {
  filter: MediaFilter
  /** The newest first. They stay when a load fails. */
  jobs: readonly MediaJob[]
  loading: Load | null
  failure: unknown
}

export class MediaGallery {
  private state: MediaGalleryState = { filter: 'all', jobs: [], loading: 'first', failure: null }
  private cursor: string | null = null
  private awaitsMore = false
  private running: AbortController | null = null
  private readonly listeners = new Listeners()
  private readonly client: MediaClient

  constructor(client: MediaClient) {
    this.client = client
  }

  readonly subscribe = (listener: () => void): Stop => this.listeners.add(listener)
  readonly snapshot = (): MediaGalleryState => this.state

  /** Loads until the stop is called. */
  readonly open = (): Stop => {
    void this.load('first')
    return () => this.running?.abort()
  }

  readonly choose = (filter: MediaFilter): void => {
    if (filter === this.state.filter) return
    // Were the page to fail, pictures would stand among the videos.
    this.cursor = null
    this.change({ filter, jobs: [] })
    void this.load('first')
  }

  readonly retry = (): void => void this.load(this.state.jobs.length > 0 ? 'refresh' : 'first')

  readonly refresh = (): void => void this.load('refresh')

  /**
   * A page that is added to a list which is just being replaced would go missing. It comes afterwards: the end of a
   * list that looks the same again is not reached a second time.
   */
  readonly more = (): void => {
    const { loading } = this.state
    if (loading === 'refresh') this.awaitsMore = true
    else if (this.cursor && (!loading || loading === 'news')) void this.load('more')
  }

  /** For who was away for a moment, or whose computer was, and wants to find his place again. */
  readonly lookForNews = (): void => {
    const { jobs, failure, loading } = this.state
    if (failure && jobs.length === 0) this.retry()
    else if (!loading) void this.load('news')
  }

  private async load(load: Load): Promise<void> {
    this.running?.abort()
    const running = new AbortController()
    this.running = running
    // The page that failed comes once the computer has answered again.
    this.awaitsMore = load === 'news' && this.awaitsMore
    const { filter, jobs, failure: earlier } = this.state
    this.change({ loading: load, failure: null })
    try {
      const page = await listMediaHistory(this.client, {
        ...(filter !== 'all' && { kind: filter }),
        ...(load === 'more' && { cursor: this.cursor }),
        signal: running.signal,
      })
      if (running.signal.aborted) return
      const isKnown = ({ jobId }: MediaJob) => jobs.some(job => job.jobId === jobId)
      // News that reach back to what is listed only come on top of it.
      const isAdded = load === 'more' || (load === 'news' && page.jobs.some(isKnown))
      if (load === 'more' || !isAdded) this.cursor = page.nextCursor
      this.change({ loading: null, jobs: newestFirst(isAdded ? [...jobs, ...page.jobs] : page.jobs) })
      if (this.awaitsMore) this.more()
    } catch (failure) {
      if (running.signal.aborted) return
      this.awaitsMore ||= load === 'more'
      this.change({ loading: null, failure: load === 'news' ? earlier : failure })
    }
  }

  private change(change: Partial<MediaGalleryState>): void {
    this.state = { ...this.state, ...change }
    this.listeners.tell()
  }
}

/** Each job once, as it was told last. */
function newestFirst(jobs: readonly MediaJob[]): MediaJob[] {
  const latest = new Map(jobs.map(job => [job.jobId, job]))
  const dated = [...latest.values()].map(job => ({ job, at: Date.parse(job.createdAt) || 0 }))
  dated.sort((one, other) => other.at - one.at || (one.job.jobId < other.job.jobId ? 1 : -1))
  return dated.map(({ job }) => job)
}
