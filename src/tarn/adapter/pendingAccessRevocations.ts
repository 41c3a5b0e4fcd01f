// Rights that are taken back where no chat holds them: those of a task's runs, and of new workers. Should the app end
// before the computer has answered, they are taken back once it can be reached again. Whoever hears of a failure knows.
import type { Stop } from '../clock'
import type { ComputerStore } from '../computerStore'
import { deliveryStatus } from '../link/failures'
import type { TarnLive } from '../live/tarnLive'
import { entries, record, text } from '../shapes/shapes'
import { asRecord } from '../tools/payloadValues'

const STORAGE_NAME = 'rights taken back'
const FULL_ACCESS = 'full-access'
const STRICTEST_ACCESS = 'approval-required'
/** The words that set such rights, each with its field that says whose. */
const OWNER_PARAMS = new Map([
  ['automations.save', 'id'],
  ['projectHubs.configure', 'hubId'],
])

const storedRequests = entries(record({ word: text, params: entries(text) }))

export class PendingAccessRevocations {
  private readonly runningKeys = new Set<string>()
  private isUninterrupted = () => false
  private readonly store: Pick<ComputerStore, 'read' | 'write'>
  private readonly live: TarnLive
  private readonly send: (method: string, params: object) => Promise<unknown>
  readonly dispose: Stop

  constructor(
    store: Pick<ComputerStore, 'read' | 'write'>,
    live: TarnLive,
    send: PendingAccessRevocations['send'],
  ) {
    this.store = store
    this.live = live
    this.send = send
    this.dispose = live.onShell(() => this.resendStoredRevocations())
  }

  async request(method: string, params: object): Promise<unknown> {
    const field = OWNER_PARAMS.get(method)
    const { runtimeMode, [field ?? '']: ownerId } = asRecord(params)
    if (!field || typeof ownerId !== 'string' || !runtimeMode) return this.send(method, params)
    const key = `${method} ${ownerId}`
    // The newest word counts.
    this.deleteStoredRevocation(key)
    if (runtimeMode === FULL_ACCESS) return this.send(method, params)
    this.store.write(STORAGE_NAME, {
      ...this.readStoredRevocations(),
      [key]: { word: method, params: { [field]: ownerId, runtimeMode } },
    })
    this.runningKeys.add(key)
    try {
      return await this.send(method, params)
    } finally {
      this.runningKeys.delete(key)
      this.deleteStoredRevocation(key)
    }
  }

  private resendStoredRevocations(): void {
    if (!this.live.hasSyncedLists || this.isUninterrupted()) return
    this.isUninterrupted = this.live.sync.createUninterruptedCheck()
    for (const [key, { word, params }] of Object.entries(this.readStoredRevocations())) {
      if (this.runningKeys.has(key)) continue
      const deleteUnlessRunning = () => {
        // What was chosen meanwhile is kept under the same name.
        if (!this.runningKeys.has(key)) this.deleteStoredRevocation(key)
      }
      this.revoke(key, word, params).then(deleteUnlessRunning, failure => {
        if (deliveryStatus(failure) === 'refused') deleteUnlessRunning()
      })
    }
  }

  /** What is less than full access may be more than a task was left with since. */
  private async revoke(
    key: string,
    method: string,
    params: Readonly<Record<string, string>>,
  ): Promise<unknown> {
    if (params.runtimeMode !== STRICTEST_ACCESS) {
      const { tasks } = await this.live.tasks.fetchState()
      // The newest word counts.
      if (this.runningKeys.has(key) || !(key in this.readStoredRevocations())) return
      if (tasks.find(({ id }) => id === params.id)?.runtimeMode !== FULL_ACCESS) return
    }
    return this.send(method, params)
  }

  private readStoredRevocations() {
    return this.store.read(STORAGE_NAME, storedRequests) ?? {}
  }

  private deleteStoredRevocation(key: string): void {
    const { [key]: _, ...others } = this.readStoredRevocations()
    this.store.write(STORAGE_NAME, others)
  }
}
