// What the computer was asked to make, until its answer is known. Asked for again with the same wishes, it is the same thing,
// which is there once: after a second tap, from another page, and when the app began anew.
import { delay } from '../clock'
import type { ComputerStore } from '../computerStore'
import { doneIf } from '../link/checkedLink'
import { deliveryStatus } from '../link/failures'
import { shellSnapshotShape } from '../live/shapes'
import { hashCacheKey } from '../media/hashCacheKey'
import { entries, id, list, number, or, record, text } from '../shapes/shapes'
import { parseIsoTime } from '../tools/payloadValues'
import type { Computer } from './computer'
import { checkOutcomeTwice } from './lostResponses'

/** Whoever wants the same later than that wants another one. */
const MAX_AGE_MS = 10 * 60_000
/** So long a computer may take to tell what it was asked for. */
const REPORT_DELAY_MS = 1500
const STORAGE_NAME = 'open requests'

const storedRequests = entries(record({ id, at: number }))

interface CreatingMethod {
  /** The fields that make another request of it; all when left out. How a project looks is set anew at each try. */
  identifyingParams?: string[]
  /**
   * Whether what an earlier try made is there and still as it was made. What was deleted or became something else since
   * is not what the user asks for.
   */
  isStillAsCreated?(computer: Computer, answer: never, params: never): boolean | Promise<boolean>
  /** The word is told when it was asked for first, and looks itself whether it is there. */
  checksItself?: true
}

interface Named {
  name: string
}

/** Without a name the computer gives it one. */
const hasRequestedName = (created: { title: string } | undefined, { name }: Named) =>
  created !== undefined && (!name.trim() || created.title === name.trim())

/** The phone's own lists may tell of it later than the answer. */
const readShell = (computer: Computer) =>
  computer.query('orchestration.getShellSnapshot', {}, shellSnapshotShape)

/** A Tarnbot is known by its project, and a hub too. */
async function isProjectAsRequested(
  computer: Computer,
  { hubId, tarnbotId = hubId }: { hubId?: string; tarnbotId?: string },
  params: Named,
): Promise<boolean> {
  const { projects } = await readShell(computer)
  const project = projects.find(({ id }) => id === tarnbotId)
  return hasRequestedName(project, params)
}

const rooms = list(record({ id, name: or(text, '') }))
const folders = record({ folders: or(list(record({ title: or(text, '') })), []) })

/** The words of the vocabulary that make something, or change the one version that they name. */
const CREATING_METHODS: ReadonlyMap<string, CreatingMethod> = new Map<string, CreatingMethod>([
  [
    'library.createFolder',
    {
      isStillAsCreated: async (computer, _, params: { title: string }) => {
        const library = await computer.query('library.list', {}, folders)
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
        const copy = (await readShell(computer)).threads.find(({ id }) => id === sessionId)
        return copy !== undefined && parseIsoTime(copy.latestUserMessageAt) <= parseIsoTime(copy.createdAt)
      },
    },
  ],
  // A turn is taken up once, in whichever windows that is asked for.
  ['session.resumeUsage', {}],
  ['session.retry', {}],
  ['tarnbot.create', { isStillAsCreated: isProjectAsRequested }],
  [
    'tarnbot.room.create',
    {
      async isStillAsCreated(computer, { roomId }: { roomId: string }, params: Named) {
        const known = await computer.query('tarnbotRoom.list', {}, rooms)
        const room = known.find(({ id }) => id === roomId)
        return hasRequestedName(room && { title: room.name }, params)
      },
    },
  ],
  ['tarnbot.saveFile', {}],
])

type SendWithId = (params: object, id: string) => Promise<unknown>
type PendingRequest = { id: string; at: number }

export class IdempotentRequests {
  private readonly running = new Map<string, Promise<unknown>>()
  private readonly store: Pick<ComputerStore, 'read' | 'write'>
  private readonly computer: Computer

  constructor(store: Pick<ComputerStore, 'read' | 'write'>, computer: Computer) {
    this.store = store
    this.computer = computer
  }

  /** What doesn't make anything has a new id each time. */
  send(name: string, params: object, sendWithId: SendWithId): Promise<unknown> {
    this.allowRecreatingOpenedItems(Object.values(params))
    const method = CREATING_METHODS.get(name)
    if (!method) return sendWithId(params, this.computer.phone.newId())
    const key = hashCacheKey(name + JSON.stringify(params, method.identifyingParams ?? null))
    const running = this.running.get(key)
    if (running) return running
    const answer = this.create(method, key, params, sendWithId)
    this.running.set(key, answer)
    return answer
  }

  private async create(
    { isStillAsCreated, checksItself }: CreatingMethod,
    key: string,
    params: object,
    sendWithId: SendWithId,
  ) {
    const earlier = this.readPendingRequests().get(key)
    const { clock } = this.computer.phone
    try {
      // Another window may be at it right now.
      const reportDelayMs = earlier ? earlier.at + REPORT_DELAY_MS - clock.now() : 0
      if (reportDelayMs > 0) await delay(clock, reportDelayMs)
      const again = earlier && checksItself ? { ...params, askedAt: earlier.at } : params
      const answer = await this.sendAndTrack(key, earlier ?? this.createPendingRequest(), id =>
        sendWithId(again, id),
      )
      const checkUnchanged = async () =>
        doneIf(await isStillAsCreated!(this.computer, answer as never, params as never))
      const isOutdated = earlier && isStillAsCreated && !(await checkOutcomeTwice(clock, checkUnchanged))
      return isOutdated
        ? await this.sendAndTrack(key, this.createPendingRequest(), id => sendWithId(params, id))
        : answer
    } finally {
      this.running.delete(key)
    }
  }

  private async sendAndTrack(
    key: string,
    request: PendingRequest,
    sendWithId: (id: string) => Promise<unknown>,
  ) {
    this.writePendingRequests(this.readPendingRequests().set(key, request))
    try {
      const answer = await sendWithId(request.id)
      this.deletePendingRequest(key)
      return answer
    } catch (failure) {
      if (deliveryStatus(failure) === 'refused') this.deletePendingRequest(key)
      throw failure
    }
  }

  /** Somebody looks at what bears these ids. Whoever asks for the like of it from now on wants another one. */
  allowRecreatingOpenedItems(openedIds: readonly unknown[]): void {
    for (const [key, request] of this.readPendingRequests())
      if (openedIds.some(id => typeof id === 'string' && id.endsWith(request.id)))
        this.deletePendingRequest(key)
  }

  private createPendingRequest(): PendingRequest {
    const { clock, newId } = this.computer.phone
    return { id: newId(), at: clock.now() }
  }

  private readPendingRequests(): Map<string, PendingRequest> {
    const now = this.computer.phone.clock.now()
    const stored = Object.entries(this.store.read(STORAGE_NAME, storedRequests) ?? {})
    return new Map(stored.filter(([, { at }]) => now - at < MAX_AGE_MS))
  }

  private deletePendingRequest(key: string): void {
    const pending = this.readPendingRequests()
    pending.delete(key)
    this.writePendingRequests(pending)
  }

  private writePendingRequests(pending: ReadonlyMap<string, PendingRequest>): void {
    this.store.write(STORAGE_NAME, Object.fromEntries(pending))
  }
}
