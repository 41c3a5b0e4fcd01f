// What an area of the app adds to the vocabulary in which screens speak to the computer.
import type { Tarnbot } from '../adapter/records'
import type { TarnAdapter } from '../adapter/tarnAdapter'

/** One word of the vocabulary. Each states the parameters it takes, and `command` holds its callers to them. */
export type Method = (adapter: TarnAdapter, params: never, commandId: string) => unknown

export type Methods = Readonly<Record<string, Method>>

export interface FeatureModule {
  /** They come before the adapter's own, and get conversation ids as the screen gave them. */
  readonly methods?: Methods
  /** The desktop's thread that a conversation id stands for; null when it is not one of this area's. */
  readonly resolveConversation?: (adapter: TarnAdapter, conversationId: string) => Promise<string | null>
  /** Rows for the list of Tarnbots. */
  readonly tarnbots?: (adapter: TarnAdapter) => Promise<Tarnbot[]>
}

/** Names come from outside the table's reach, and one may be "constructor". */
export function methodIn(methods: Methods | undefined, name: string): Method | null {
  return methods && Object.hasOwn(methods, name) ? (methods[name] ?? null) : null
}

/** The one place where a method is called by name, and the type of its parameters is taken on trust. */
export function callMethod(
  method: Method,
  adapter: TarnAdapter,
  params: object,
  commandId: string,
): Promise<unknown> {
  return Promise.resolve(method(adapter, params as never, commandId))
}
