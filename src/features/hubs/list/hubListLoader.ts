// Loads all hubs of a computer. Starts with the hubs stored on the phone, and reloads them whenever projects or chats
// change.
import { detailedFailure } from '@/i18n/failures/detailedFailureText'
import type { Clock, Stop } from '@/tarn/clock'
import { coalesceCalls } from '@/tarn/coalesceCalls'
import { type Hub, hubShape } from '@/tarn/hubs/hubProjects'
import { ListenerSet } from '@/tarn/listeners'
import type { ComputerStore } from '@/tarn/perComputerStorage'
import { list } from '@/tarn/shapes/shapes'
import { structuralEqual } from '@/tarn/structuralEqual'

export interface HubsLoadState {
  /** Includes archived hubs. Null until the hubs have loaded once. */
  hubs: readonly Hub[] | null
  /** Why the last request failed, as a text for the user. */
  error: string | null
}

interface HubListLoaderOptions {
  read: () => Promise<Hub[]>
  onChange: (listener: () => void) => Stop
  computerStore: Pick<ComputerStore, 'read' | 'write'>
  clock: Pick<Clock, 'after' | 'every'>
}

/** Delay between a change and the next request, because a working agent changes its chat many times per second. */
const RELOAD_DELAY_MS = 700
/** Also reload regularly, because some changes, such as a new color or a pause, affect neither projects nor chats. */
const RELOAD_INTERVAL_MS = 30_000
const STORE_NAME = 'hubs'

export class HubListLoader {
  private state: HubsLoadState
  private watcherCount = 0
  private stops: Stop[] = []
  private cancelReload: Stop | null = null
  private readonly listeners = new ListenerSet()
  private readonly options: HubListLoaderOptions

  constructor(options: HubListLoaderOptions) {
    this.options = options
    this.state = { hubs: readCachedHubs(options.computerStore), error: null }
  }

  readonly snapshot = (): HubsLoadState => this.state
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

  /**
   * Loads the hubs again, even if a request is already running, so that the result includes all changes up to this
   * call. Never rejects.
   */
  readonly refresh = coalesceCalls(async () => {
    const { hubs: previousHubs } = this.state
    try {
      const hubs = await this.options.read()
      writeCachedHubs(this.options.computerStore, hubs)
      this.setState({ hubs: structuralEqual(previousHubs, hubs) ? previousHubs : hubs, error: null })
    } catch (failure) {
      this.setState({ hubs: previousHubs, error: detailedFailure(failure) })
    }
  })

  private setState(next: HubsLoadState): void {
    if (next.hubs === this.state.hubs && next.error === this.state.error) return
    this.state = next
    this.listeners.notify()
  }
}

const readCachedHubs = (computerStore: HubListLoaderOptions['computerStore']) =>
  computerStore.read(STORE_NAME, list(hubShape))
const writeCachedHubs = (computerStore: HubListLoaderOptions['computerStore'], hubs: readonly Hub[]) =>
  computerStore.write(STORE_NAME, hubs)
