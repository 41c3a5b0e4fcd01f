// The tables of every area joined into one service, and the rules that hold for all requests.
import type { Clock } from '../clock.ts'
import type { Memory } from '../keep.ts'
import type { Area, Caller, CommandAnswer, RequestAnswer, Route, SocketRoute, StreamAnswer } from './area.ts'
import { type Fields, text } from './fields.ts'
import type { Receipt, Receipts } from './receipts.ts'
import { Refusal } from './refusal.ts'

export const DISPATCH = 'orchestration.dispatchCommand'
const REMEMBERED_COMMANDS = 10_000

export interface Service {
  /** All that it answers. */
  readonly names: Readonly<Record<'requests' | 'streams' | 'commands' | 'routes', readonly string[]>>
  request(tag: string): RequestAnswer | undefined
  stream(tag: string): StreamAnswer | undefined
  route(method: string, path: string): Route | undefined
  socket(path: string): SocketRoute | undefined
  close(): void
}

/**
 * Merges the tables of the areas once, then answers lookups from them. Requests and routes are
 * handed out wrapped in `keeping`, while streams and sockets are returned as they were registered.
 * Routes are searched in area order and the first match wins, but for sockets with the same path
 * the last one replaces the others.
 */
export function joinAreas(
  areas: readonly Area[],
  { memory, clock, receipts }: { memory: Memory; clock: Clock; receipts: Receipts },
): Service {
  /** What is answered is done, also when the computer dies the next moment. */
  const keeping =
    <Given extends unknown[], Answer>(answer: (...given: Given) => Answer) =>
    async (...given: Given): Promise<Awaited<Answer>> => {
      // The counter is compared after the await, so a request that only reads causes no save. The
      // save comes before the return, so the caller gets its answer only after `save` was called.
      const before = memory.changes
      const answered = await answer(...given)
      if (memory.changes !== before) memory.save()
      return answered
    }

  const requests = new Map<string, RequestAnswer>()
  const streams = new Map<string, StreamAnswer>()
  const commands = new Map<string, CommandAnswer>()
  const routes: Route[] = []
  const sockets = new Map<string, SocketRoute>()
  for (const area of areas) {
    addAll(requests, area.requests)
    addAll(streams, area.streams)
    addAll(commands, area.commands)
    routes.push(...(area.routes ?? []))
    for (const socket of area.sockets ?? []) sockets.set(socket.path, socket)
  }

  // Slicing before appending bounds the list at 10,001 ids: once it is that long, the next id
  // drops the oldest one and takes its place at the end.
  const applied = memory.keep<string[], string>(
    'applied-commands',
    () => [],
    (ids, id) => [...ids.slice(-REMEMBERED_COMMANDS), id],
  )
  // Holds the ids of running commands as well as applied ones. `running` has the work of those
  // that haven't finished yet.
  const known = new Set(applied.now)
  const running = new Map<string, unknown>()

  /** A phone that got no answer sends its command again under the same id; it must not run twice. */
  async function dispatch(command: Fields, caller: Caller): Promise<unknown> {
    // Both fields are read before the id is reserved, so if a read throws, no id is blocked and no
    // receipt is noted.
    const type = text(command, 'type')
    const commandId = text(command, 'commandId')
    const note = (outcome: Receipt['outcome']) =>
      receipts.note({ tag: type, payload: command, at: clock.now(), outcome })
    if (known.has(commandId)) {
      note('repeated')
      // A repeat waits for the first run and fails with the same error if that run fails. For an
      // id that was applied earlier there is no entry, and the await passes at once.
      await running.get(commandId)
      return { commandId }
    }
    // Must happen before the first await. Otherwise a second copy that arrives in the meantime
    // would run, too.
    known.add(commandId)
    try {
      const answer = commands.get(type)
      if (!answer) throw new Refusal(`Unknown command type: ${type}`)
      const work = answer(command, caller)
      running.set(commandId, work)
      await work
      // Recorded only after the work has succeeded, so a failed id never enters the stored list.
      applied.record(commandId)
      note('answered')
      return { commandId }
    } catch (error) {
      // A refused command changed nothing, so it may be sent again.
      known.delete(commandId)
      note('refused')
      throw error
    } finally {
      running.delete(commandId)
    }
  }
  // Set before `names` is built, so that the list of requests includes it. As it goes through
  // `request`, commands get the save in `keeping`, too.
  requests.set(DISPATCH, dispatch)

  return {
    names: {
      requests: [...requests.keys()],
      streams: [...streams.keys()],
      commands: [...commands.keys()],
      routes: routes.map(({ at }) => at),
    },
    request: tag => {
      const answer = requests.get(tag)
      return answer && keeping(answer)
    },
    stream: tag => streams.get(tag),
    route: (method, path) => {
      const route = routes.find(({ at }) => fits(at, method, path))
      return route && { ...route, answer: keeping(route.answer) }
    },
    socket: path => sockets.get(path),
    close: () => {
      for (const area of areas) area.close?.()
    },
  }
}

/**
 * Throws while the areas are joined, before a service exists. The table is a Map, so a tag such as
 * "toString" finds nothing inherited.
 */
function addAll<Answer>(table: Map<string, Answer>, more: Readonly<Record<string, Answer>> = {}): void {
  for (const [tag, answer] of Object.entries(more)) {
    if (table.has(tag)) throw new Error(`Two areas answer "${tag}".`)
    table.set(tag, answer)
  }
}

function fits(at: string, method: string, path: string): boolean {
  const [wanted, place = ''] = at.split(' ')
  if (wanted !== method) return false
  return place.endsWith('*') ? path.startsWith(place.slice(0, -1)) : path === place
}
