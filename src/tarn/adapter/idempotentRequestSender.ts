// Keeps a repeated request from creating something twice, for example after a second tap or a restart of the app. Until
// the outcome is known, a request with the same parameters reuses the id of the first one.
import { delay } from '../clock'
import { deliveryStatus } from '../link/requestErrors'
import { doneIf } from '../link/validatedRequests'
import { projectsAndThreadsSnapshotShape } from '../live/projectAndThreadShapes'
import { hashCacheKey } from '../media/hashCacheKey'
import { type ComputerStore, UNCONFIRMED_CHOICES } from '../perComputerStorage'
import { entries, id, list, number, or, record, text } from '../shapes/shapes'
import { parseIsoTime } from '../tools/payloadValues'
import type { ComputerClient } from './computerClient'
import { checkRequestOutcomeWithRetry } from './lostResponses'

/** After this time, the user probably wants to create another item with the same parameters. */
const MAX_AGE_MS = 10 * 60_000
/** The computer may take this long to report what it has created. */
const REPORT_DELAY_MS = 1500
const STORAGE_NAME = UNCONFIRMED_CHOICES.creationRequests

const pendingRequestsShape = entries(record({ id, at: number }))

interface CreatingMethod {
  /**
   * The parameters that have to be the same in a repeated request. By default, all of them. Leave out values that are
   * chosen again for each attempt, such as a project's appearance.
   */
  identifyingParams?: string[]
  /** Whether the item from an earlier attempt still exists unchanged. Otherwise, the user wants a new one. */
  isStillAsCreated?(computer: ComputerClient, response: never, params: never): boolean | Promise<boolean>
  /**
   * True if the method itself checks whether an earlier attempt has succeeded. It receives the time of the first
   * attempt as `askedAt`.
   */
  checksItself?: true
}

interface Named {
  name: string
}

/**
 * Whether the item has the name that the user entered. If the user entered none, any name is fine, because the computer
 * has chosen it.
 */
const hasRequestedName = (created: { title: string } | undefined, { name }: Named) =>
  created !== undefined && (!name.trim() || created.title === name.trim())

/** Reads the lists from the computer. The phone's own lists may not contain the new item yet. */
const fetchProjectsAndThreads = (computer: ComputerClient) =>
  computer.query('orchestration.getShellSnapshot', {}, projectsAndThreadsSnapshotShape)

/**
 * Whether the project of a new Tarnbot or hub exists with the requested name. It has the same id as the Tarnbot or hub.
 */
async function isProjectAsRequested(
  computer: ComputerClient,
  { hubId, tarnbotId = hubId }: { hubId?: string; tarnbotId?: string },
  params: Named,
): Promise<boolean> {
  const { projects } = await fetchProjectsAndThreads(computer)
  const project = projects.find(({ id }) => id === tarnbotId)
  return hasRequestedName(project, params)
}

const roomListShape = list(record({ id, name: or(text, '') }))
const folderListShape = record({ folders: or(list(record({ title: or(text, '') })), []) })

/**
 * Methods that create something, or change a specific version of something. Repeating such a request with the same id
 * has no effect.
 */
const CREATING_METHODS: ReadonlyMap<string, CreatingMethod> = new Map<string, CreatingMethod>([
  [
    'library.createFolder',
    {
      isStillAsCreated: async (computer, _, params: { title: string }) => {
        const library = await computer.query('library.list', {}, folderListShape)
        return library.folders.some(({ title }) => title === params.title)
      },
    },
  ],
  ['pages.mutate', { checksItself: true }],
  ['pages.textCommentMutate', {}],
  [
    'projectHubs.create',
    { identifyingParams: ['name', 'instructions'], isStillAsCreated: isProjectAsRequested },
  ],
  ['projectHubs.writeDocument', {}],
  [
    'session.fork',
    {
      checksItself: true,
      async isStillAsCreated(computer, { sessionId }: { sessionId: string }) {
        const copy = (await fetchProjectsAndThreads(computer)).threads.find(({ id }) => id === sessionId)
        return copy !== undefined && parseIsoTime(copy.latestUserMessageAt) <= parseIsoTime(copy.createdAt)
      },
    },
  ],
  // A turn is resumed only once, even if several windows request it.
  ['session.resumeUsage', {}],
  ['session.retry', {}],
  ['tarnbot.create', { isStillAsCreated: isProjectAsRequested }],
  [
    'tarnbot.room.create',
    {
      async isStillAsCreated(computer, { roomId }: { roomId: string }, params: Named) {
        const existingRooms = await computer.query('tarnbotRoom.list', {}, roomListShape)
        const room = existingRooms.find(({ id }) => id === roomId)
        return hasRequestedName(room && { title: room.name }, params)
      },
    },
  ],
  ['tarnbot.saveFile', {}],
])

type SendWithId = (params: object, id: string) => Promise<unknown>
type PendingRequest = { id: string; at: number }

export class IdempotentRequestSender {
  private readonly running = new Map<string, Promise<unknown>>()
  private readonly store: Pick<ComputerStore, 'read' | 'write'>
  private readonly computer: ComputerClient

  constructor(store: Pick<ComputerStore, 'read' | 'write'>, computer: ComputerClient) {
    this.store = store
    this.computer = computer
  }

  /** Sends the request with an id. If the method creates something, a repeated request gets the same id again. */
  send(name: string, params: object, sendWithId: SendWithId): Promise<unknown> {
    // The user has seen the items whose ids are among the parameters, so their requests are no longer pending.
    this.deletePendingRequestsThatCreated(Object.values(params))
    const method = CREATING_METHODS.get(name)
    if (!method) return sendWithId(params, this.computer.phone.newId())
    const key = hashCacheKey(name + JSON.stringify(params, method.identifyingParams ?? null))
    const running = this.running.get(key)
    if (running) return running
    const pendingResponse = this.create(method, key, params, sendWithId)
    this.running.set(key, pendingResponse)
    return pendingResponse
  }

  private async create(
    { isStillAsCreated, checksItself }: CreatingMethod,
    key: string,
    params: object,
    sendWithId: SendWithId,
  ) {
    const earlierRequest = this.readPendingRequests().get(key)
    const { clock } = this.computer.phone
    try {
      // Another window may have just sent the same request. Give the computer time to report the result.
      const reportDelayMs = earlierRequest ? earlierRequest.at + REPORT_DELAY_MS - clock.now() : 0
      if (reportDelayMs > 0) await delay(clock, reportDelayMs)
      const paramsToSend = earlierRequest && checksItself ? { ...params, askedAt: earlierRequest.at } : params
      const response = await this.sendAndTrack(key, earlierRequest ?? this.createPendingRequest(), id =>
        sendWithId(paramsToSend, id),
      )
      const checkUnchanged = async () =>
        doneIf(await isStillAsCreated!(this.computer, response as never, params as never))
      const isChangedSince =
        earlierRequest && isStillAsCreated && !(await checkRequestOutcomeWithRetry(clock, checkUnchanged))
      return isChangedSince
        ? await this.sendAndTrack(key, this.createPendingRequest(), id => sendWithId(params, id))
        : response
    } finally {
      this.running.delete(key)
    }
  }

  private async sendAndTrack(
    key: string,
    request: PendingRequest,
    sendWithId: (id: string) => Promise<unknown>,
  ) {
    this.savePendingRequests(this.readPendingRequests().set(key, request))
    try {
      const response = await sendWithId(request.id)
      this.deletePendingRequest(key)
      return response
    } catch (failure) {
      if (deliveryStatus(failure) === 'refused') this.deletePendingRequest(key)
      throw failure
    }
  }

  /**
   * Call this when the user opens items with these ids. The user then knows that they exist, so the next request with
   * the same parameters creates another one. Some ids have a prefix before the id of the request that created the item.
   */
  deletePendingRequestsThatCreated(openedItemIds: readonly unknown[]): void {
    for (const [key, request] of this.readPendingRequests())
      if (openedItemIds.some(id => typeof id === 'string' && id.endsWith(request.id)))
        this.deletePendingRequest(key)
  }

  private createPendingRequest(): PendingRequest {
    const { clock, newId } = this.computer.phone
    return { id: newId(), at: clock.now() }
  }

  private readPendingRequests(): Map<string, PendingRequest> {
    const now = this.computer.phone.clock.now()
    const stored = Object.entries(this.store.read(STORAGE_NAME, pendingRequestsShape) ?? {})
    return new Map(stored.filter(([, { at }]) => Math.abs(now - at) < MAX_AGE_MS))
  }

  private deletePendingRequest(key: string): void {
    const pending = this.readPendingRequests()
    pending.delete(key)
    this.savePendingRequests(pending)
  }

  private savePendingRequests(pending: ReadonlyMap<string, PendingRequest>): void {
    this.store.write(STORAGE_NAME, Object.fromEntries(pending))
  }
}
