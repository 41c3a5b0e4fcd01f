// Stores the workers that were started from a hub's chat, grouped by user message. A message re-renders only if its own
// workers have changed.
import type { Stop } from '@/tarn/clock'
import { coalesceCalls } from '@/tarn/coalesceCalls'
import type { HubWorkLine } from '@/tarn/hubs/hubWorkerRows'
import { ListenerSet } from '@/tarn/listeners'
import { structuralEqual } from '@/tarn/structuralEqual'

type HubWorkerList = readonly HubWorkLine[]

type LoadHubWorkers = (chatId: string) => Promise<Readonly<Record<string, HubWorkerList>>>

const NO_WORKERS: HubWorkerList = []

export class HubWorkerAgentStore {
  private workersByMessage: ReadonlyMap<string, HubWorkerList> = new Map()
  private readonly listeners = new ListenerSet()
  private chatId = ''
  private readonly load: LoadHubWorkers

  constructor(load: LoadHubWorkers) {
    this.load = load
  }

  readonly subscribe = (listener: () => void): Stop => this.listeners.add(listener)

  /** Returns the same array until one of its workers changes. */
  workersStartedBy(messageId: string): HubWorkerList {
    return this.workersByMessage.get(messageId) ?? NO_WORKERS
  }

  /** `chatId` is the chat with the hub's coordinator. If the request fails, the current workers stay. Never rejects. */
  refresh(chatId: string): Promise<void> {
    this.chatId = chatId
    return this.reload()
  }

  private readonly reload = coalesceCalls(async () => {
    const response = await this.load(this.chatId).catch(() => null)
    if (!response) return
    const previousWorkers = this.workersByMessage
    this.workersByMessage = new Map(
      Object.entries(response).map(([id, workers]) => {
        const previous = previousWorkers.get(id)
        return [id, previous && structuralEqual(previous, workers) ? previous : workers]
      }),
    )
    this.listeners.notify()
  })
}
