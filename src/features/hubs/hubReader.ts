// One hub of the paired computer, read whole again whenever the computer says that something in it changed.
import { saidFailure } from '@/i18n/failures/saidFailure'
import type { Clock, Stop } from '@/tarn/clock'
import { ProjectGone } from '@/tarn/link/failures'
import { Listeners } from '@/tarn/listeners'
import type { HubOverview } from '@/tarn/methods/projectHubs'
import { oneAtATime } from '@/tarn/oneAtATime'
import { structuralEqual } from '@/tarn/structuralEqual'
import { withKnownParts } from '@/tarn/unread'

export interface KnownHub {
  /** Null until it was read; a failure leaves what is known. */
  overview: HubOverview | null
  /** Why the last reading failed, in plain words. */
  error: string | null
  /** It was deleted. */
  isGone: boolean
}

/** After a reading that failed: nothing else may tell that the computer is well again. */
const AGAIN_MS = 3000

interface Needs {
  clock: Clock
  read: () => Promise<HubOverview>
  /** The computer's news of this hub. */
  follow: (onNews: () => void) => Stop
}

export class HubReader {
  private now: KnownHub = { overview: null, error: null, isGone: false }
  private followers = 0
  private stop: Stop = () => {}
  private stopAgain: Stop = () => {}
  private readonly listeners = new Listeners()
  private readonly news = new Listeners()
  private readonly needs: Needs

  constructor(needs: Needs) {
    this.needs = needs
  }

  readonly snapshot = (): KnownHub => this.now
  readonly subscribe = (listener: () => void): Stop => this.listeners.add(listener)
  /** For what else a screen reads of the hub whenever something in it changed. */
  readonly onNews = (listener: () => void): Stop => this.news.add(listener)

  /** While anybody follows, and the computer is within reach, the hub is read again by itself. */
  follow(): Stop {
    void this.refresh()
    if (this.followers++ === 0) {
      this.stop = this.needs.follow(() => {
        void this.refresh()
        this.news.tell()
      })
    }
    return () => {
      if (--this.followers > 0) return
      this.stop()
      this.stopAgain()
    }
  }

  /** Settles when all that had happened until now is known. Never rejects. */
  readonly refresh = oneAtATime(async () => {
    const { overview: known } = this.now
    const next = await this.needs.read().then(
      (answer): KnownHub => {
        const overview = completed(answer, known)
        return {
          overview: structuralEqual(known, overview) ? known : overview,
          error: answer.fault,
          isGone: false,
        }
      },
      (failure: unknown): KnownHub => ({
        overview: known,
        error: saidFailure(failure),
        isGone: failure instanceof ProjectGone,
      }),
    )
    this.stopAgain()
    if (next.error && !next.isGone && this.followers > 0) {
      this.stopAgain = this.needs.clock.after(AGAIN_MS, () => void this.refresh())
    }
    if (next.overview === known && next.error === this.now.error) return
    this.now = next
    this.listeners.tell()
  })
}

/** An answer is put together from several. What one of them lacks now is as it was last known. */
function completed(answer: HubOverview, known: HubOverview | null): HubOverview {
  if (!known) return answer
  const { config, workers, linkedProjects, contextUsage, libraryRoot } = known
  return {
    ...withKnownParts(answer, known),
    ...(answer.config === null && { config, workers, linkedProjects, contextUsage, fault: known.fault }),
    ...(answer.libraryRoot === null && { libraryRoot }),
  }
}
