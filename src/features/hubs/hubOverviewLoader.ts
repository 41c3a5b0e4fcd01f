// Loads a hub, and reloads it whenever the computer reports a change. A hub is a project whose coordinator directs
// other agents.
import { detailedFailure } from '@/i18n/failures/detailedFailureText'
import type { Clock, Stop } from '@/tarn/clock'
import { coalesceCalls } from '@/tarn/coalesceCalls'
import { ProjectGoneError } from '@/tarn/link/requestErrors'
import { ListenerSet } from '@/tarn/listeners'
import type { HubOverview } from '@/tarn/methods/projectHubMethods'
import { structuralEqual } from '@/tarn/structuralEqual'
import { replaceUnavailableParts } from '@/tarn/unavailableResponseParts'

export interface HubOverviewState {
  /** Null until the hub has loaded once. If a later request fails, the last overview stays. */
  overview: HubOverview | null
  /** Why the last request failed or returned incomplete data, as a text for the user. */
  error: string | null
  isDeleted: boolean
}

/** Delay before a failed request is repeated. The computer doesn't report when the request would succeed again. */
const RETRY_MS = 3000

interface HubOverviewLoaderOptions {
  clock: Clock
  read: () => Promise<HubOverview>
  /** Subscribes to the changes of this hub that the computer reports. */
  subscribeToChanges: (onChange: () => void) => Stop
}

export class HubOverviewLoader {
  private state: HubOverviewState = { overview: null, error: null, isDeleted: false }
  private watcherCount = 0
  private unsubscribe: Stop = () => {}
  private cancelRetry: Stop = () => {}
  private readonly listeners = new ListenerSet()
  private readonly changeListeners = new ListenerSet()
  private readonly options: HubOverviewLoaderOptions

  constructor(options: HubOverviewLoaderOptions) {
    this.options = options
  }

  readonly snapshot = (): HubOverviewState => this.state
  readonly subscribe = (listener: () => void): Stop => this.listeners.add(listener)
  /** Subscribes to changes in the hub. For screens that load other data of the hub as well. */
  readonly onHubChange = (listener: () => void): Stop => this.changeListeners.add(listener)

  /**
   * Loads the hub now and after each change, until the returned function is called. Call this only while the computer
   * is connected.
   */
  loadAndWatchChanges(): Stop {
    void this.refresh()
    if (this.watcherCount++ === 0) {
      this.unsubscribe = this.options.subscribeToChanges(() => {
        void this.refresh()
        this.changeListeners.notify()
      })
    }
    return () => {
      if (--this.watcherCount > 0) return
      this.unsubscribe()
      this.cancelRetry()
    }
  }

  /**
   * Loads the hub again, even if a request is already running, so that the result includes all changes up to this call.
   * Never rejects.
   */
  readonly refresh = coalesceCalls(async () => {
    const { overview: previous } = this.state
    const next = await this.options.read().then(
      (response): HubOverviewState => {
        const overview = fillMissingParts(response, previous)
        return {
          overview: structuralEqual(previous, overview) ? previous : overview,
          error: response.fault,
          isDeleted: false,
        }
      },
      (failure: unknown): HubOverviewState =>
        // A lost connection doesn't bring a deleted hub back.
        this.state.isDeleted
          ? this.state
          : {
              overview: previous,
              error: detailedFailure(failure),
              isDeleted: failure instanceof ProjectGoneError,
            },
    )
    this.cancelRetry()
    if (next.error && !next.isDeleted && this.watcherCount > 0) {
      this.cancelRetry = this.options.clock.after(RETRY_MS, () => void this.refresh())
    }
    if (next.overview === previous && next.error === this.state.error) return
    this.state = next
    this.listeners.notify()
  })
}

/** Returns the new overview. Parts whose request has failed are taken from the last known one. */
function fillMissingParts(response: HubOverview, previous: HubOverview | null): HubOverview {
  if (!previous) return response
  const { config, workers, linkedProjects, contextUsage, libraryRoot } = previous
  return {
    ...replaceUnavailableParts(response, previous),
    ...(response.config === null && {
      config,
      workers,
      threads: keepResolved(response.threads, previous.threads),
      linkedProjects,
      contextUsage,
      fault: previous.fault,
    }),
    ...(response.libraryRoot === null && { libraryRoot }),
  }
}

/** Chats whose work is finished seem idle while the workers are unknown. Returns them as resolved, as before. */
function keepResolved(threads: HubOverview['threads'], previous: HubOverview['threads']) {
  const resolvedIds = new Set(previous.flatMap(({ id, state }) => (state === 'resolved' ? id : [])))
  return threads.map(thread =>
    thread.state === 'idle' && resolvedIds.has(thread.id)
      ? { ...thread, state: 'resolved' as const }
      : thread,
  )
}
