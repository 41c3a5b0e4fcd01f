// All hubs of one computer, as lists show them: the last known at once, then read again whenever its projects or chats
// changed.
import { saidFailure } from '@/i18n/failures/saidFailure'
import type { Clock, Stop } from '@/tarn/clock'
import type { Remembered } from '@/tarn/computerMemory'
import { type Hub, hub } from '@/tarn/hubs/hubs'
import { Listeners } from '@/tarn/listeners'
import { oneAtATime } from '@/tarn/oneAtATime'
import { list } from '@/tarn/shapes/shapes'
import { structuralEqual } from '@/tarn/structuralEqual'

export interface KnownHubs {
  /** With archived ones. Null until they were read; a failure leaves what is known. */
  hubs: readonly Hub[] | null
  /** Why the last reading failed, in plain words. */
  error: string | null
}

interface Needs {
  read: () => Promise<Hub[]>
  onChange: (listener: () => void) => Stop
  memory: Pick<Remembered, 'read' | 'keep'>
  clock: Pick<Clock, 'after' | 'every'>
}

/** At work, an agent changes its chat many times in a second. */
const AFTER_CHANGE_MS = 700
/** A new colour or a pause changes neither projects nor chats. */
const LOOK_MS = 30_000
const KEPT_AS = 'hubs'

export class HubList {
  private now: KnownHubs
  private followers = 0
  private stops: Stop[] = []
  private stopWaiting: Stop | null = null
  private readonly listeners = new Listeners()
  private readonly needs: Needs

  constructor(needs: Needs) {
    this.needs = needs
    this.now = { hubs: readCachedHubs(needs.memory), error: null }
  }

  readonly snapshot = (): KnownHubs => this.now
  readonly subscribe = (listener: () => void): Stop => this.listeners.add(listener)

  follow(): Stop {
    void this.refresh()
    if (this.followers++ === 0) {
      const { onChange, clock } = this.needs
      this.stops = [onChange(() => this.readSoon()), clock.every(LOOK_MS, () => void this.refresh())]
    }
    return () => {
      if (--this.followers > 0) return
      for (const stop of this.stops) stop()
      this.stopWaiting?.()
      this.stopWaiting = null
    }
  }

  private readSoon(): void {
    this.stopWaiting ??= this.needs.clock.after(AFTER_CHANGE_MS, () => {
      this.stopWaiting = null
      void this.refresh()
    })
  }

  /** Settles when all that had happened until now is known. Never rejects. */
  readonly refresh = oneAtATime(async () => {
    const { hubs: known } = this.now
    try {
      const hubs = await this.needs.read()
      writeCachedHubs(this.needs.memory, hubs)
      this.show({ hubs: structuralEqual(known, hubs) ? known : hubs, error: null })
    } catch (failure) {
      this.show({ hubs: known, error: saidFailure(failure) })
    }
  })

  private show(next: KnownHubs): void {
    if (next.hubs === this.now.hubs && next.error === this.now.error) return
    this.now = next
    this.listeners.tell()
  }
}

const readCachedHubs = (memory: Needs['memory']) => memory.read(KEPT_AS, list(hub))
const writeCachedHubs = (memory: Needs['memory'], hubs: readonly Hub[]) => memory.keep(KEPT_AS, hubs)
