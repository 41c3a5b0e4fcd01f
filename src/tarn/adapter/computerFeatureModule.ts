// A feature module adds methods that screens can call on the computer.
import type { ComputerClient } from './computerClient'
import type { HubChat, Tarnbot } from './workspaceCatalog'

/**
 * A method that screens call by name, through `command`. Its result has a type, so check data from the computer with a
 * shape (`src/tarn/shapes`) first.
 */
export type MethodHandler = (
  computer: ComputerClient,
  params: never,
  commandId: string,
) => MethodResult | Promise<MethodResult>

/** The result of a method. It can't be a promise, which could resolve to anything. */
type MethodResult = (object & { then?: undefined }) | string | boolean

/**
 * Parameters of a method about a conversation. For the adapter's own methods, `conversationId` is the id of the
 * desktop's thread.
 */
export interface ConversationIdParams {
  conversationId: string
}

export type ComputerMethodsByName = Readonly<Record<string, MethodHandler>>

export interface FeatureModule {
  /**
   * These methods take precedence over the adapter's own. Their `conversationId` is the one that the screen passed, not
   * the id of a thread.
   */
  readonly methods?: ComputerMethodsByName
  /**
   * Returns the id of the desktop's thread for a conversation id. Null if the conversation doesn't belong to this
   * module.
   */
  readonly resolveConversation?: (computer: ComputerClient, conversationId: string) => Promise<string | null>
  /** Returns rows for the list of Tarnbots. The second parameter contains the rows that the phone shows now. */
  readonly tarnbots?: (computer: ComputerClient, previousTarnbots: readonly Tarnbot[]) => Promise<Tarnbot[]>
  /** Chats of hubs (coordinated projects), as they were when the Tarnbots were last read. */
  readonly hubChats?: (computer: ComputerClient) => HubChat[]
  /** The hub of a worker's chat, from the same list as `hubChats`. Undefined for all other chats. */
  readonly hubIdOf?: (computer: ComputerClient, threadId: string) => string | undefined
}

/** Ignores inherited properties, because a caller could pass a name such as "constructor". */
export function findMethodHandler(
  methods: ComputerMethodsByName | undefined,
  methodName: string,
): MethodHandler | null {
  return methods && Object.hasOwn(methods, methodName) ? (methods[methodName] ?? null) : null
}

/** Calls a method without a check of the parameter types. This is the only place that does so. */
export function callMethod(
  method: MethodHandler,
  computer: ComputerClient,
  params: object,
  commandId: string,
): Promise<unknown> {
  return Promise.resolve(method(computer, params as never, commandId))
}

// ---- All feature modules together, in their order

export function featureMethod(modules: readonly FeatureModule[], methodName: string): MethodHandler | null {
  for (const { methods } of modules) {
    const method = findMethodHandler(methods, methodName)
    if (method) return method
  }
  return null
}

/** Returns the thread of a conversation from the first module that knows it. Null if no module does. */
export async function resolveFeatureConversation(
  modules: readonly FeatureModule[],
  computer: ComputerClient,
  conversationId: string,
): Promise<string | null> {
  for (const { resolveConversation } of modules) {
    const threadId = await resolveConversation?.(computer, conversationId)
    if (threadId) return threadId
  }
  return null
}

export async function featureTarnbots(
  modules: readonly FeatureModule[],
  computer: ComputerClient,
  previousTarnbots: readonly Tarnbot[],
): Promise<Tarnbot[]> {
  const rows: Tarnbot[] = []
  for (const { tarnbots } of modules) rows.push(...((await tarnbots?.(computer, previousTarnbots)) ?? []))
  return rows
}
