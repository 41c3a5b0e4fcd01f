// All hubs of one computer, as lists show them: the last known at once, then read again whenever its projects or chats
// changed.
import { detailedFailure } from '@/i18n/failures/detailedFailure'
import type { Clock, Stop } from '@/tarn/clock'
import { coalesceCalls } from '@/tarn/coalesceCalls'
import type { ComputerStore } from '@/tarn/computerStore'
import { type Hub, hubShape } from '@/tarn/hubs/hubs'
import { Listeners } from '@/tarn/listeners'
import { list } from '@/tarn/shapes/shapes'
import { structuralEqual } from '@/tarn/structuralEqual'

export interface HubListState {
  /** With archived ones. Null until they were read; a failure leaves what is known. */
  hubs: readonly Hub[] | null
  /** Why the last reading failed, in plain words. */
  error: string | null
}

interface HubListOptions {
  read: () => Promise<Hub[]>
  onChange: (listener: () => void) => Stop
  computerStore: Pick<ComputerStore, 'read' | 'write'>
  clock: Pick<Clock, 'after' | 'every'>
}

/** At work, an agent changes its chat many times in a second. */
const RELOAD_DELAY_MS = 700
/** A new colour or a pause changes neither projects nor chats. */
const RELOAD_INTERVAL_MS = 30_000
const STORE_NAME = 'hubs'

export class HubListLoader {
  private state: HubListState
  private watcherCount = 0
  private stops: Stop[] = []
  private cancelReload: Stop | null = null
  private readonly listeners = new Listeners()
  private readonly options: HubListOptions

  constructor(options: HubListOptions) {
    this.options = options
    this.state = { hubs: readCachedHubs(options.computerStore), error: null }
  }

  readonly snapshot = (): HubListState => this.state
  readonly subscribe = (listener: () => void): Stop => this.listeners.add(listener)

  loadAndWatchChanges(): Stop {
    void this.refresh()
    if (this.watcherCount++ === 0) {
      const { onChange, clock } = this.options
      this.stops = [
        onChange(() => this.scheduleReload()),
        clock.every(RELOAD_INTERVAL_MS, () => void this.refresh()),
      ]
    }
    return () => {
      if (--this.watcherCount > 0) return
      for (const stop of this.stops) stop()
      this.cancelReload?.()
      this.cancelReload = null
    }
  }

  private scheduleReload(): void {
    this.cancelReload ??= this.options.clock.after(RELOAD_DELAY_MS, () => {
      this.cancelReload = null
      void this.refresh()
    })
  }

  /** Settles when all that had happened until now is known. Never rejects. */
  readonly refresh = coalesceCalls(async () => {
    const { hubs: known } = this.state
    try {
      const hubs = await this.options.read()
      writeCachedHubs(this.options.computerStore, hubs)
      this.setState({ hubs: structuralEqual(known, hubs) ? known : hubs, error: null })
    } catch (failure) {
      this.setState({ hubs: known, error: detailedFailure(failure) })
    }
  })

  private setState(next: HubListState): void {
    if (next.hubs === this.state.hubs && next.error === this.state.error) return
    this.state = next
    this.listeners.notify()
  }
}

const readCachedHubs = (computerStore: HubListOptions['computerStore']) =>
  computerStore.read(STORE_NAME, list(hubShape))
const writeCachedHubs = (computerStore: HubListOptions['computerStore'], hubs: readonly Hub[]) =>
  computerStore.write(STORE_NAME, hubs)
