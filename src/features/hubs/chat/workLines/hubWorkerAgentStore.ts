// Stores the workers that were started from a hub's chat, grouped by user message. A message re-renders only if its own
// workers have changed.
import { userRequestOf } from '@/tarn/adapter/activityStatus'
import type { Stop } from '@/tarn/clock'
import { coalesceCalls } from '@/tarn/coalesceCalls'
import { isThreadBusy } from '@/tarn/conversation/threadBusyState'
import type { HubWorkLine } from '@/tarn/hubs/hubWorkerRows'
import { ListenerSet } from '@/tarn/listeners'
import type { Thread } from '@/tarn/live/projectAndThreadRecords'
import { structuralEqual } from '@/tarn/structuralEqual'
import { toComputerTime } from '@/ui/time/computerClock'

type HubWorkerList = readonly HubWorkLine[]

type LoadHubWorkers = (chatId: string) => Promise<Readonly<Record<string, HubWorkerList>>>

const NO_WORKERS: HubWorkerList = []

export class HubWorkerAgentStore {
  private workersByMessage: ReadonlyMap<string, HubWorkerList> = new Map()
  private readonly listeners = new ListenerSet()
  private chatId = ''
  /** The result of `describeWorkerChats` when the workers were last loaded. */
  private loadedWorkerChats = this.describeWorkerChats()
  private readonly load: LoadHubWorkers
  private readonly findThread: (id: string) => Thread | undefined

  /** `findThread` looks up a chat in the list of chats, from which `load` takes the workers' states. */
  constructor(load: LoadHubWorkers, findThread: (id: string) => Thread | undefined) {
    this.load = load
    this.findThread = findThread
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

  /**
   * Call this when the list of chats changes, because the list may arrive after the hub has reported the change. Steps of
   * a working agent don't cause a request.
   */
  refreshIfWorkerChatsChanged(chatId: string): void {
    if (this.describeWorkerChats() !== this.loadedWorkerChats) void this.refresh(chatId)
  }

  /** Returns a text that changes when a worker starts, stops, needs the user or is archived. */
  private describeWorkerChats(): string {
    const workers = [...this.workersByMessage.values()].flat()
    return JSON.stringify(
      workers.map(({ workerThreadId }) => {
        const thread = workerThreadId && this.findThread(workerThreadId)
        return (
          thread && [
            isThreadBusy(thread, toComputerTime(Date.now())),
            userRequestOf(thread),
            thread.archivedAt,
          ]
        )
      }),
    )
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
    this.loadedWorkerChats = this.describeWorkerChats()
    this.listeners.notify()
  })
}
