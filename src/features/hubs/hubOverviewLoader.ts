// One hub of the paired computer, read whole again whenever the computer says that something in it changed.
import { detailedFailure } from '@/i18n/failures/detailedFailure'
import type { Clock, Stop } from '@/tarn/clock'
import { coalesceCalls } from '@/tarn/coalesceCalls'
import { ProjectGoneError } from '@/tarn/link/failures'
import { Listeners } from '@/tarn/listeners'
import type { HubOverview } from '@/tarn/methods/projectHubs'
import { structuralEqual } from '@/tarn/structuralEqual'
import { replaceUnavailableParts } from '@/tarn/unavailableParts'

export interface HubOverviewState {
  /** Null until it was read; a failure leaves what is known. */
  overview: HubOverview | null
  /** Why the last reading failed, in plain words. */
  error: string | null
  /** It was deleted. */
  isGone: boolean
}

/** After a reading that failed: nothing else may tell that the computer is well again. */
const RETRY_MS = 3000

interface HubReaderOptions {
  clock: Clock
  read: () => Promise<HubOverview>
  /** The computer's news of this hub. */
  subscribeToChanges: (onChange: () => void) => Stop
}

export class HubOverviewLoader {
  private state: HubOverviewState = { overview: null, error: null, isGone: false }
  private watcherCount = 0
  private unsubscribe: Stop = () => {}
  private cancelRetry: Stop = () => {}
  private readonly listeners = new Listeners()
  private readonly changeListeners = new Listeners()
  private readonly options: HubReaderOptions

  constructor(options: HubReaderOptions) {
    this.options = options
  }

  readonly snapshot = (): HubOverviewState => this.state
  readonly subscribe = (listener: () => void): Stop => this.listeners.add(listener)
  /** For what else a screen reads of the hub whenever something in it changed. */
  readonly onHubChange = (listener: () => void): Stop => this.changeListeners.add(listener)

  /** While anybody follows, and the computer is within reach, the hub is read again by itself. */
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

  /** Settles when all that had happened until now is known. Never rejects. */
  readonly refresh = coalesceCalls(async () => {
    const { overview: known } = this.state
    const next = await this.options.read().then(
      (response): HubOverviewState => {
        const overview = fillMissingParts(response, known)
        return {
          overview: structuralEqual(known, overview) ? known : overview,
          error: response.fault,
          isGone: false,
        }
      },
      (failure: unknown): HubOverviewState => ({
        overview: known,
        error: detailedFailure(failure),
        isGone: failure instanceof ProjectGoneError,
      }),
    )
    this.cancelRetry()
    if (next.error && !next.isGone && this.watcherCount > 0) {
      this.cancelRetry = this.options.clock.after(RETRY_MS, () => void this.refresh())
    }
    if (next.overview === known && next.error === this.state.error) return
    this.state = next
    this.listeners.notify()
  })
}

/** An answer is put together from several. What one of them lacks now is as it was last known. */
function fillMissingParts(response: HubOverview, known: HubOverview | null): HubOverview {
  if (!known) return response
  const { config, workers, linkedProjects, contextUsage, libraryRoot } = known
  return {
    ...replaceUnavailableParts(response, known),
    ...(response.config === null && { config, workers, linkedProjects, contextUsage, fault: known.fault }),
    ...(response.libraryRoot === null && { libraryRoot }),
  }
}
