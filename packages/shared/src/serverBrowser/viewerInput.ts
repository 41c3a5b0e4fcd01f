// What a viewer may say to the browser that an agent drives. Input comes from outside the desktop: it is brought into
// bounds, or refused whole.
import { SERVER_BROWSER_UPLOAD_MAX_BYTES } from './protocol.ts'
import { isRecord, parsedRecord } from './serverMessages.ts'

type Given = Readonly<Record<string, unknown>>

const LONGEST_ID = 128
const LONGEST_KEY = 64
const LONGEST_TEXT = 10_000
const LONGEST_URL = 8192
const MOST_FILES = 32
const FARTHEST_SCROLL = 10_000

const signal = () => ({})

const INPUTS = {
  /** Answers each frame; see `SERVER_BROWSER_STREAM_ACK`. */
  ack: signal,
  takeControl: signal,
  releaseControl: signal,
  reload: signal,
  selectTab: tabOf,
  closeTab: tabOf,
  mouse({ action, x, y, button, buttons, clickCount }: Given, modifiers: number) {
    if (action !== 'move' && action !== 'down' && action !== 'up') return null
    return {
      action,
      x: finite(x),
      y: finite(y),
      button: button === 'left' || button === 'middle' || button === 'right' ? button : ('none' as const),
      /** As in DOM events: 1 left, 2 right, 4 middle. */
      buttons: whole(buttons, 7),
      clickCount: whole(clickCount, 3),
      modifiers,
    }
  },
  wheel: ({ x, y, deltaX, deltaY }: Given, modifiers: number) => ({
    x: finite(x),
    y: finite(y),
    deltaX: within(finite(deltaX), -FARTHEST_SCROLL, FARTHEST_SCROLL),
    deltaY: within(finite(deltaY), -FARTHEST_SCROLL, FARTHEST_SCROLL),
    modifiers,
  }),
  /** `key` and `code` as in DOM events. */
  key(given: Given, modifiers: number) {
    const { action } = given
    const key = textOf(given.key, LONGEST_KEY)
    const code = textOf(given.code ?? '', LONGEST_KEY)
    if ((action !== 'down' && action !== 'up') || key === null || code === null) return null
    const text = filled(given.text, 8)
    const keyCode = finite(given.keyCode, -1)
    return {
      action,
      key,
      code,
      modifiers,
      ...(keyCode >= 0 && keyCode <= 255 && { keyCode: Math.trunc(keyCode) }),
      ...(text !== null && { text }),
    }
  },
  text: (given: Given) => ifFilled('text', given.text, LONGEST_TEXT),
  navigate: (given: Given) => ifFilled('url', given.url, LONGEST_URL),
  /** In a tab of its own. */
  open: (given: Given) => ifFilled('url', given.url, LONGEST_URL),
  history: ({ delta }: Given) => (delta === -1 || delta === 1 ? { delta: delta as -1 | 1 } : null),
  resize(given: Given) {
    const width = Math.round(finite(given.width))
    const height = Math.round(finite(given.height))
    return width >= 1 && height >= 1 ? { width, height } : null
  },
  dialogAnswer({ id: givenId, accept, promptText }: Given) {
    const id = filled(givenId, LONGEST_ID)
    if (id === null || typeof accept !== 'boolean') return null
    const answer = textOf(promptText, 4096)
    return { id, accept, ...(answer !== null && { promptText: answer }) }
  },
  fileChooserAnswer(given: Given) {
    const id = filled(given.id, LONGEST_ID)
    const files = filesOf(given.files)
    return id === null || files === null ? null : { id, files }
  },
}

type Inputs = typeof INPUTS

export type ServerBrowserViewerInput = {
  [Type in keyof Inputs]: { type: Type } & NonNullable<ReturnType<Inputs[Type]>>
}[keyof Inputs]

const readers = new Map<unknown, (given: Given, modifiers: number) => object | null>(Object.entries(INPUTS))

/** Takes JSON, or what was parsed of it. Null when it breaks a rule that no bound can mend. */
export function decodeServerBrowserViewerInput(input: unknown): ServerBrowserViewerInput | null {
  const given = typeof input === 'string' ? parsedRecord(input) : isRecord(input) ? input : null
  const fields = given && readers.get(given.type)?.(given, whole(given.modifiers, 15))
  return fields ? ({ type: given.type, ...fields } as ServerBrowserViewerInput) : null
}

function tabOf(given: Given) {
  return ifFilled('tabId', given.tabId, LONGEST_ID)
}

interface ChosenFile {
  name: string
  mimeType: string
  /** Base64. */
  data: string
}

function filesOf(given: unknown): ChosenFile[] | null {
  if (!Array.isArray(given) || given.length > MOST_FILES) return null
  const files: ChosenFile[] = []
  let bytes = 0
  for (const file of given) {
    if (!isRecord(file) || typeof file.data !== 'string') return null
    const name = filled(file.name, 1024)
    const mimeType = textOf(file.mimeType ?? '', 256)
    bytes += Math.floor((file.data.length * 3) / 4)
    if (name === null || mimeType === null || bytes > SERVER_BROWSER_UPLOAD_MAX_BYTES) return null
    files.push({ name, mimeType, data: file.data })
  }
  return files
}

function ifFilled<const Name extends string>(name: Name, value: unknown, longest: number) {
  const text = filled(value, longest)
  return text === null ? null : ({ [name]: text } as Record<Name, string>)
}

function filled(value: unknown, longest: number): string | null {
  return textOf(value, longest) || null
}

/** What is too long is refused, never cut: half an address leads somewhere else. */
function textOf(value: unknown, longest: number): string | null {
  return typeof value === 'string' && value.length <= longest ? value : null
}

function finite(value: unknown, otherwise = 0): number {
  return Number.isFinite(value) ? (value as number) : otherwise
}

function whole(value: unknown, most: number): number {
  return within(Math.trunc(finite(value)), 0, most)
}

function within(value: number, least: number, most: number): number {
  return Math.min(most, Math.max(least, value))
}
