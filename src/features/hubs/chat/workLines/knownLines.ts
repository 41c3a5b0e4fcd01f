// The work that a hub's chat caused, message by message. It is read whole whenever something in the hub changed, but a
// message hears only of its own.
import type { Stop } from '@/tarn/clock'
import type { HubWorkLine } from '@/tarn/hubs/workLines'
import { Listeners } from '@/tarn/listeners'
import { oneAtATime } from '@/tarn/oneAtATime'
import { structuralEqual } from '@/tarn/structuralEqual'

type Lines = readonly HubWorkLine[]

const NONE: Lines = []

export class KnownLines {
  private byMessage: ReadonlyMap<string, Lines> = new Map()
  private readonly listeners = new Listeners()
  private readonly read: () => Promise<Readonly<Record<string, Lines>>>

  constructor(read: () => Promise<Readonly<Record<string, Lines>>>) {
    this.read = read
  }

  readonly subscribe = (listener: () => void): Stop => this.listeners.add(listener)

  /** The same list until one of its lines changed. */
  of(messageId: string): Lines {
    return this.byMessage.get(messageId) ?? NONE
  }

  /** What is known stays when it can't be read. Never rejects. */
  readonly refresh = oneAtATime(async () => {
    const read = await this.read().catch(() => null)
    if (!read) return
    const before = this.byMessage
    this.byMessage = new Map(
      Object.entries(read).map(([id, lines]) => {
        const known = before.get(id)
        return [id, known && structuralEqual(known, lines) ? known : lines]
      }),
    )
    this.listeners.tell()
  })
}
