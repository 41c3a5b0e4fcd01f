// What an area of the app adds to the vocabulary in which screens speak to the computer.
import type { Computer } from './computer'
import type { HubChat, Tarnbot } from './records'

/**
 * One word of the vocabulary. Each states the parameters it takes, and `command` holds its callers to them. What it
 * gives to screens has a type, which only a shape can lend to something that came from the computer.
 */
export type AdapterMethod = (
  computer: Computer,
  params: never,
  commandId: string,
) => MethodResult | Promise<MethodResult>

/** A promise is an object too, and could be one of anything. */
type MethodResult = (object & { then?: undefined }) | string | boolean

/** Many words are about a conversation. The adapter's own get the id of its thread. */
export interface ConversationParams {
  conversationId: string
}

export type AdapterMethods = Readonly<Record<string, AdapterMethod>>

export interface FeatureModule {
  /** They come before the adapter's own, and get conversation ids as the screen gave them. */
  readonly methods?: AdapterMethods
  /** The desktop's thread that a conversation id stands for; null when it is not one of this area's. */
  readonly resolveConversation?: (computer: Computer, conversationId: string) => Promise<string | null>
  /** Rows for the list of Tarnbots. `earlier` is what an earlier list told. */
  readonly tarnbots?: (computer: Computer, earlier: readonly Tarnbot[]) => Promise<Tarnbot[]>
  /** How the chats of hubs stand, as far as the list of Tarnbots has told. */
  readonly hubChats?: (computer: Computer) => HubChat[]
}

/** Names come from outside the table's reach, and one may be "constructor". */
export function findAdapterMethod(
  methods: AdapterMethods | undefined,
  methodName: string,
): AdapterMethod | null {
  return methods && Object.hasOwn(methods, methodName) ? (methods[methodName] ?? null) : null
}

/** The one place where a method is called by name, and the type of its parameters is taken on trust. */
export function callMethod(
  method: AdapterMethod,
  computer: Computer,
  params: object,
  commandId: string,
): Promise<unknown> {
  return Promise.resolve(method(computer, params as never, commandId))
}

// ---- What all areas say together, in their order

export function featureMethod(modules: readonly FeatureModule[], methodName: string): AdapterMethod | null {
  for (const { methods } of modules) {
    const method = findAdapterMethod(methods, methodName)
    if (method) return method
  }
  return null
}

/** The thread that some area knows the conversation to stand for, or null. */
export async function resolveFeatureConversation(
  modules: readonly FeatureModule[],
  computer: Computer,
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
  computer: Computer,
  earlier: readonly Tarnbot[],
): Promise<Tarnbot[]> {
  const rows: Tarnbot[] = []
  for (const { tarnbots } of modules) rows.push(...((await tarnbots?.(computer, earlier)) ?? []))
  return rows
}
