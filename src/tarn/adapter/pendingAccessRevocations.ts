// Sends the request when the user reduces the access of a scheduled task, or of new workers in a hub. If the app ends
// before the computer has responded, the request is sent again later.
import type { Stop } from '../clock'
import { deliveryStatus } from '../link/requestErrors'
import type { TarnLive } from '../live/liveDesktopState'
import { type ComputerStore, UNCONFIRMED_CHOICES } from '../perComputerStorage'
import { entries, record, text } from '../shapes/shapes'
import { recordOrEmpty } from '../tools/payloadValues'

const STORAGE_NAME = UNCONFIRMED_CHOICES.accessRevocations
const FULL_ACCESS = 'full-access'
const STRICTEST_ACCESS = 'approval-required'
/** The methods that change the access, each with the parameter that identifies the task or hub. */
const OWNER_PARAMS = new Map([
  ['automations.save', 'id'],
  ['projectHubs.configure', 'hubId'],
])

/** `word` is the name of the method. */
const storedRevocationsShape = entries(record({ word: text, params: entries(text) }))

export class PendingAccessRevocations {
  /** The parameters of the newest request for each task or hub that the computer hasn't responded to. */
  private readonly runningRequests = new Map<string, object>()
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

  /** Sends a request of any kind. Stores it until the computer has responded, but only if it reduces the access. */
  async sendAndTrackRevocation(method: string, params: object): Promise<unknown> {
    const field = OWNER_PARAMS.get(method)
    const { runtimeMode, [field ?? '']: ownerId } = recordOrEmpty(params)
    if (!field || typeof ownerId !== 'string' || !runtimeMode) return this.send(method, params)
    const key = `${method} ${ownerId}`
    // This request replaces any earlier one for the same task or hub.
    this.deleteStoredRevocation(key)
    if (runtimeMode === FULL_ACCESS) return this.send(method, params)
    this.store.write(STORAGE_NAME, {
      ...this.readStoredRevocations(),
      [key]: { word: method, params: { [field]: ownerId, runtimeMode } },
    })
    this.runningRequests.set(key, params)
    try {
      return await this.send(method, params)
    } finally {
      // A newer request is stored under the same key.
      if (this.runningRequests.get(key) === params) {
        this.runningRequests.delete(key)
        this.deleteStoredRevocation(key)
      }
    }
  }

  private resendStoredRevocations(): void {
    if (!this.live.hasSyncedLists || this.isUninterrupted()) return
    this.isUninterrupted = this.live.sync.createConnectionContinuityCheck()
    for (const [key, { word, params }] of Object.entries(this.readStoredRevocations())) {
      if (this.runningRequests.has(key)) continue
      const deleteUnlessRunning = () => {
        // The user may have made a new choice in the meantime, which is stored under the same key.
        if (!this.runningRequests.has(key)) this.deleteStoredRevocation(key)
      }
      this.revoke(key, word, params).then(deleteUnlessRunning, failure => {
        if (deliveryStatus(failure) === 'refused') deleteUnlessRunning()
      })
    }
  }

  /**
   * Sends a stored request. Any mode except the strictest is only sent if the task still has full access, because it
   * could otherwise give the task more access. This is never about a hub, because hubs only have full access and the
   * strictest mode.
   */
  private async revoke(
    key: string,
    method: string,
    params: Readonly<Record<string, string>>,
  ): Promise<unknown> {
    if (params.runtimeMode !== STRICTEST_ACCESS) {
      const { tasks } = await this.live.tasks.fetchState()
      // Stop if the user has made a new choice while the tasks were being read.
      if (this.runningRequests.has(key) || !(key in this.readStoredRevocations())) return
      if (tasks.find(({ id }) => id === params.id)?.runtimeMode !== FULL_ACCESS) return
    }
    return this.send(method, params)
  }

  private readStoredRevocations() {
    return this.store.read(STORAGE_NAME, storedRevocationsShape) ?? {}
  }

  private deleteStoredRevocation(key: string): void {
    const { [key]: _, ...others } = this.readStoredRevocations()
    this.store.write(STORAGE_NAME, others)
  }
}
