// Messages that the desktop sends to the viewers of an agent's browser, in addition to the images.

/** Unknown fields are preserved. */
export interface BrowserTab {
  tabId: string
  title: string
  url: string
  loading: boolean
}

type TypeGuard<Value> = (value: unknown) => value is Value

const text: TypeGuard<string> = value => typeof value === 'string'
const number: TypeGuard<number> = (value): value is number => Number.isFinite(value)
const flag: TypeGuard<boolean> = value => typeof value === 'boolean'
const textOrNull: TypeGuard<string | null> = value => value === null || text(value)
const optionalText: TypeGuard<string | undefined> = value => value === undefined || text(value)
const tabs: TypeGuard<BrowserTab[]> = value => Array.isArray(value) && value.every(isTab)

function oneOf<const Word extends string>(...allowedValues: readonly Word[]): TypeGuard<Word> {
  return (value): value is Word => (allowedValues as readonly unknown[]).includes(value)
}

const MESSAGES = {
  tabs: { tabs, selectedTabId: textOrNull },
  viewport: { width: number, height: number },
  control: {
    canOperate: flag,
    controller: oneOf('agent', 'you', 'another-viewer'),
    generation: number,
  },
  /** A dialog that the agent's browser has answered by itself. */
  dialog: { kind: text, message: text, action: oneOf('accepted', 'dismissed') },
  error: { message: text },
  reveal: { tabId: text },
  /** A dialog that waits for an answer. Some desktops don't say which tab opened it. */
  dialogOpen: { id: text, kind: text, message: text, defaultPrompt: text, tabId: optionalText },
  dialogClosed: { id: text },
  fileChooser: { id: text, multiple: flag, accept: text },
  fileChooserClosed: { id: text },
  download: { fileName: text, sizeBytes: number, path: text },
  clipboard: { text },
  navigationBlocked: { host: text },
}

type Fields<Tests> = { [Name in keyof Tests]: Tests[Name] extends TypeGuard<infer Value> ? Value : never }

export type ServerBrowserServerMessage = {
  [Type in keyof typeof MESSAGES]: { type: Type } & Fields<(typeof MESSAGES)[Type]>
}[keyof typeof MESSAGES]

/** The type of one kind of message, for example `ServerBrowserMessage<'control'>`. */
export type ServerBrowserMessage<Type extends ServerBrowserServerMessage['type']> = Extract<
  ServerBrowserServerMessage,
  { type: Type }
>

const fieldGuards = new Map<unknown, [name: string, test: TypeGuard<unknown>][]>(
  Object.entries(MESSAGES).map(([type, fields]) => [type, Object.entries(fields)]),
)

/**
 * Returns null if any field is missing or invalid, because a partial message would show a state that the browser never
 * had.
 */
export function decodeServerBrowserServerMessage(json: string): ServerBrowserServerMessage | null {
  const rawMessage = parsedRecord(json)
  const fields = rawMessage && fieldGuards.get(rawMessage.type)
  if (!fields) return null
  const message: Record<string, unknown> = { type: rawMessage.type }
  for (const [name, test] of fields) {
    if (!test(rawMessage[name])) return null
    if (rawMessage[name] !== undefined) message[name] = rawMessage[name]
  }
  return message as ServerBrowserServerMessage
}

function isTab(value: unknown): value is BrowserTab {
  return isRecord(value) && text(value.tabId) && text(value.title) && text(value.url) && flag(value.loading)
}

export function parsedRecord(json: string): Readonly<Record<string, unknown>> | null {
  try {
    const value: unknown = JSON.parse(json)
    return isRecord(value) ? value : null
  } catch {
    return null
  }
}

export function isRecord(value: unknown): value is Readonly<Record<string, unknown>> {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}
