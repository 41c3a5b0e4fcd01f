// The work that a hub's chat caused, message by message. It is read whole whenever something in the hub changed, but a
// message hears only of its own.
import type { Stop } from '@/tarn/clock'
import type { HubWorkLine } from '@/tarn/hubs/workLines'
import { Listeners } from '@/tarn/listeners'
import { oneAtATime } from '@/tarn/oneAtATime'
import { structuralEqual } from '@/tarn/structuralEqual'

type Lines = readonly HubWorkLine[]

type ReadLines = (chatId: string) => Promise<Readonly<Record<string, Lines>>>

const NONE: Lines = []

export class KnownLines {
  private byMessage: ReadonlyMap<string, Lines> = new Map()
  private readonly listeners = new Listeners()
  private chatId = ''
  private readonly read: ReadLines

  constructor(read: ReadLines) {
    this.read = read
  }

  readonly subscribe = (listener: () => void): Stop => this.listeners.add(listener)

  /** The same list until one of its lines changed. */
  of(messageId: string): Lines {
    return this.byMessage.get(messageId) ?? NONE
  }

  /** `chatId` is the hub's own chat. What is known stays when it can't be read. Never rejects. */
  refresh(chatId: string): Promise<void> {
    this.chatId = chatId
    return this.readAgain()
  }

  private readonly readAgain = oneAtATime(async () => {
    const read = await this.read(this.chatId).catch(() => null)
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
