// Combines the requests, streams, commands and routes of all areas into one service, and applies the rules that all
// requests share.
import type { Clock } from '../clock.ts'
import type { DesktopStateStorage } from '../desktopStateStorage.ts'
import type {
  ApiEndpoints,
  CommandHandler,
  HttpRoute,
  RequestHandler,
  RequestingDevice,
  StreamHandler,
  WebSocketRoute,
} from './endpoints.ts'
import { type JsonObject, readTextField } from './fields.ts'
import { RequestError } from './requestError.ts'
import type { ReceivedRequest, RequestLog } from './requestLog.ts'

/**
 * Merges the handlers of all areas into lookup tables once, at creation, and then answers lookups
 * by tag, method or path. Requests and routes come back wrapped, so that changed state is saved
 * before their result is returned. Commands have no lookup of their own: they pass through one
 * request, which uses the command id to recognise repeats. Finished ids are kept in storage and
 * therefore still count after a restart.
 */
export const DISPATCH_COMMAND_REQUEST_TAG = 'orchestration.dispatchCommand'
const MAX_REMEMBERED_COMMANDS = 10_000

export interface EndpointRegistry {
  /** The names of all requests, streams, commands and routes. */
  readonly names: Readonly<Record<'requests' | 'streams' | 'commands' | 'routes', readonly string[]>>
  requestHandler(tag: string): RequestHandler | undefined
  streamHandler(tag: string): StreamHandler | undefined
  findRoute(method: string, path: string): HttpRoute | undefined
  findSocketRoute(path: string): WebSocketRoute | undefined
  close(): void
}

export function createEndpointRegistry(
  areas: readonly ApiEndpoints[],
  { storage, clock, requestLog }: { storage: DesktopStateStorage; clock: Clock; requestLog: RequestLog },
): EndpointRegistry {
  /**
   * Wraps a handler so that its changes are saved before the response is sent. Otherwise a crash could undo what the
   * phone believes is done.
   */
  const withSave =
    <Args extends unknown[], Result>(handler: (...args: Args) => Result) =>
    async (...args: Args): Promise<Awaited<Result>> => {
      // Comparing the count before and after spares handlers that change nothing a save. The
      // handler has to be awaited in between, or changes made later in its work would be missed.
      const before = storage.changeCount
      const result = await handler(...args)
      if (storage.changeCount !== before) storage.saveChangedStores()
      return result
    }

  const requests = new Map<string, RequestHandler>()
  const streams = new Map<string, StreamHandler>()
  const commands = new Map<string, CommandHandler>()
  const routes: HttpRoute[] = []
  const sockets = new Map<string, WebSocketRoute>()
  for (const area of areas) {
    addHandlers(requests, area.requests)
    addHandlers(streams, area.streams)
    addHandlers(commands, area.commands)
    // The order of areas matters for routes, because the first pattern that matches wins.
    routes.push(...(area.routes ?? []))
    for (const socket of area.sockets ?? []) sockets.set(socket.path, socket)
  }

  // Holds the ids of commands that succeeded. Adding one drops the oldest, so the stored list
  // stays bounded.
  const appliedCommands = storage.openStore<string[], string>(
    'applied-commands',
    () => [],
    (ids, id) => [...ids.slice(-MAX_REMEMBERED_COMMANDS), id],
  )
  const knownCommandIds = new Set(appliedCommands.current)
  const runningCommands = new Map<string, unknown>()

  /** Runs a command only once, although a phone that got no response sends it again with the same id. */
  async function dispatch(command: JsonObject, caller: RequestingDevice): Promise<unknown> {
    const type = readTextField(command, 'type')
    const commandId = readTextField(command, 'commandId')
    const logOutcome = (outcome: ReceivedRequest['outcome']) =>
      requestLog.addRequest({ tag: type, payload: command, at: clock.now(), outcome })
    if (knownCommandIds.has(commandId)) {
      logOutcome('repeated')
      // A repeat that arrives during the first run waits for it and fails with the same error if
      // that run fails. Once the command has finished there is nothing to wait for, and the repeat
      // is confirmed at once.
      await runningCommands.get(commandId)
      return { commandId }
    }
    // The id has to be known before the handler starts, because a repeat can arrive while the
    // handler is being awaited.
    knownCommandIds.add(commandId)
    try {
      const handler = commands.get(type)
      // Thrown inside the try block so that the id is released again and the refusal is logged.
      if (!handler) throw new RequestError(`Unknown command type: ${type}`)
      const work = handler(command, caller)
      runningCommands.set(commandId, work)
      await work
      appliedCommands.record(commandId)
      logOutcome('answered')
      return { commandId }
    } catch (error) {
      // A rejected command has changed nothing, so the phone may send it again.
      knownCommandIds.delete(commandId)
      logOutcome('refused')
      throw error
    } finally {
      runningCommands.delete(commandId)
    }
  }
  // Registered as an ordinary request, so a lookup wraps it too, and the changes of a command are
  // saved together with its recorded id.
  requests.set(DISPATCH_COMMAND_REQUEST_TAG, dispatch)

  return {
    names: {
      requests: [...requests.keys()],
      streams: [...streams.keys()],
      commands: [...commands.keys()],
      routes: routes.map(({ pattern }) => pattern),
    },
    requestHandler: tag => {
      const handler = requests.get(tag)
      return handler && withSave(handler)
    },
    // Not wrapped, because the wrapper would turn the handler's direct result into a promise.
    streamHandler: tag => streams.get(tag),
    findRoute: (method, path) => {
      const route = routes.find(({ pattern }) => matchesRoute(pattern, method, path))
      // Returns a copy, so the registered route keeps its unwrapped handler and repeated lookups
      // don't stack wrappers.
      return route && { ...route, respond: withSave(route.respond) }
    },
    findSocketRoute: path => sockets.get(path),
    close: () => {
      for (const area of areas) area.close?.()
    },
  }
}

function addHandlers<Handler>(
  table: Map<string, Handler>,
  handlers: Readonly<Record<string, Handler>> = {},
): void {
  for (const [tag, handler] of Object.entries(handlers)) {
    // Fails at creation, since otherwise the later area would silently replace the earlier one.
    if (table.has(tag)) throw new Error(`Two areas answer "${tag}".`)
    table.set(tag, handler)
  }
}

function matchesRoute(pattern: string, method: string, path: string): boolean {
  const [patternMethod, patternPath = ''] = pattern.split(' ')
  if (patternMethod !== method) return false
  return patternPath.endsWith('*') ? path.startsWith(patternPath.slice(0, -1)) : path === patternPath
}
