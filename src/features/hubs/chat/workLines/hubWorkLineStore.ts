// Stores the workers that were started from a hub's chat, grouped by user message. A message re-renders only if its own
// workers have changed.
import type { Stop } from '@/tarn/clock'
import { coalesceCalls } from '@/tarn/coalesceCalls'
import type { HubWorkLine } from '@/tarn/hubs/hubWorkLines'
import { Listeners } from '@/tarn/listeners'
import { structuralEqual } from '@/tarn/structuralEqual'

type WorkLineList = readonly HubWorkLine[]

type LoadWorkLines = (chatId: string) => Promise<Readonly<Record<string, WorkLineList>>>

const NO_LINES: WorkLineList = []

export class HubWorkLineStore {
  private linesByMessage: ReadonlyMap<string, WorkLineList> = new Map()
  private readonly listeners = new Listeners()
  private chatId = ''
  private readonly load: LoadWorkLines

  constructor(load: LoadWorkLines) {
    this.load = load
  }

  readonly subscribe = (listener: () => void): Stop => this.listeners.add(listener)

  /** Returns the same array until one of its lines changes. */
  workLinesForMessage(messageId: string): WorkLineList {
    return this.linesByMessage.get(messageId) ?? NO_LINES
  }

  /** `chatId` is the chat with the hub's coordinator. If the request fails, the current lines stay. Never rejects. */
  refresh(chatId: string): Promise<void> {
    this.chatId = chatId
    return this.reload()
  }

  private readonly reload = coalesceCalls(async () => {
    const response = await this.load(this.chatId).catch(() => null)
    if (!response) return
    const previousLines = this.linesByMessage
    this.linesByMessage = new Map(
      Object.entries(response).map(([id, lines]) => {
        const previous = previousLines.get(id)
        return [id, previous && structuralEqual(previous, lines) ? previous : lines]
      }),
    )
    this.listeners.notify()
  })
}
