// Input that viewers send to the browser of an agent. It comes from outside the desktop, so invalid values are
// corrected where that is safe. Otherwise the complete input is rejected.
import { SERVER_BROWSER_UPLOAD_MAX_BYTES } from './protocol.ts'
import { isRecord, parsedRecord } from './serverMessages.ts'

type RawInput = Readonly<Record<string, unknown>>

const MAX_ID_LENGTH = 128
const MAX_KEY_LENGTH = 64
const MAX_TEXT_LENGTH = 10_000
const MAX_URL_LENGTH = 8192
const MAX_FILES = 32
const MAX_SCROLL_DELTA = 10_000

const noFields = () => ({})

const INPUTS = {
  /** Acknowledges an image. See `SERVER_BROWSER_STREAM_ACK`. */
  ack: noFields,
  takeControl: noFields,
  releaseControl: noFields,
  reload: noFields,
  selectTab: readTabId,
  closeTab: readTabId,
  mouse({ action, x, y, button, buttons, clickCount }: RawInput, modifiers: number) {
    if (action !== 'move' && action !== 'down' && action !== 'up') return null
    return {
      action,
      x: finiteOr(x),
      y: finiteOr(y),
      button: button === 'left' || button === 'middle' || button === 'right' ? button : ('none' as const),
      /** The pressed buttons as in DOM events: 1 left, 2 right, 4 middle. */
      buttons: clampInteger(buttons, 7),
      clickCount: clampInteger(clickCount, 3),
      modifiers,
    }
  },
  wheel: ({ x, y, deltaX, deltaY }: RawInput, modifiers: number) => ({
    x: finiteOr(x),
    y: finiteOr(y),
    deltaX: clamp(finiteOr(deltaX), -MAX_SCROLL_DELTA, MAX_SCROLL_DELTA),
    deltaY: clamp(finiteOr(deltaY), -MAX_SCROLL_DELTA, MAX_SCROLL_DELTA),
    modifiers,
  }),
  /** `key` and `code` have the same values as in DOM events. */
  key(rawInput: RawInput, modifiers: number) {
    const { action } = rawInput
    const key = textOrNull(rawInput.key, MAX_KEY_LENGTH)
    const code = textOrNull(rawInput.code ?? '', MAX_KEY_LENGTH)
    if ((action !== 'down' && action !== 'up') || key === null || code === null) return null
    const text = nonEmptyText(rawInput.text, 8)
    const keyCode = finiteOr(rawInput.keyCode, -1)
    return {
      action,
      key,
      code,
      modifiers,
      ...(keyCode >= 0 && keyCode <= 255 && { keyCode: Math.trunc(keyCode) }),
      ...(text !== null && { text }),
    }
  },
  text: (rawInput: RawInput) => readRequiredText('text', rawInput.text, MAX_TEXT_LENGTH),
  navigate: (rawInput: RawInput) => readRequiredText('url', rawInput.url, MAX_URL_LENGTH),
  /** Opens the URL in a new tab. */
  open: (rawInput: RawInput) => readRequiredText('url', rawInput.url, MAX_URL_LENGTH),
  history: ({ delta }: RawInput) => (delta === -1 || delta === 1 ? { delta: delta as -1 | 1 } : null),
  resize(rawInput: RawInput) {
    const width = Math.round(finiteOr(rawInput.width))
    const height = Math.round(finiteOr(rawInput.height))
    return width >= 1 && height >= 1 ? { width, height } : null
  },
  dialogAnswer({ id: rawId, accept, promptText }: RawInput) {
    const id = nonEmptyText(rawId, MAX_ID_LENGTH)
    if (id === null || typeof accept !== 'boolean') return null
    const answer = textOrNull(promptText, 4096)
    return { id, accept, ...(answer !== null && { promptText: answer }) }
  },
  fileChooserAnswer(rawInput: RawInput) {
    const id = nonEmptyText(rawInput.id, MAX_ID_LENGTH)
    const files = readFiles(rawInput.files)
    return id === null || files === null ? null : { id, files }
  },
}

type Inputs = typeof INPUTS

export type ServerBrowserViewerInput = {
  [Type in keyof Inputs]: { type: Type } & NonNullable<ReturnType<Inputs[Type]>>
}[keyof Inputs]

const readers = new Map<unknown, (rawInput: RawInput, modifiers: number) => object | null>(
  Object.entries(INPUTS),
)

/**
 * Takes JSON, or an object that was parsed from it. Returns null if the input is invalid in a way that can't be
 * corrected.
 */
export function decodeServerBrowserViewerInput(input: unknown): ServerBrowserViewerInput | null {
  const rawInput = typeof input === 'string' ? parsedRecord(input) : isRecord(input) ? input : null
  const fields = rawInput && readers.get(rawInput.type)?.(rawInput, clampInteger(rawInput.modifiers, 15))
  return fields ? ({ type: rawInput.type, ...fields } as ServerBrowserViewerInput) : null
}

function readTabId(rawInput: RawInput) {
  return readRequiredText('tabId', rawInput.tabId, MAX_ID_LENGTH)
}

interface ChosenFile {
  name: string
  mimeType: string
  /** Base64. */
  data: string
}

function readFiles(rawFiles: unknown): ChosenFile[] | null {
  if (!Array.isArray(rawFiles) || rawFiles.length > MAX_FILES) return null
  const files: ChosenFile[] = []
  let bytes = 0
  for (const file of rawFiles) {
    if (!isRecord(file) || typeof file.data !== 'string') return null
    const name = nonEmptyText(file.name, 1024)
    const mimeType = textOrNull(file.mimeType ?? '', 256)
    bytes += Math.floor((file.data.length * 3) / 4)
    if (name === null || mimeType === null || bytes > SERVER_BROWSER_UPLOAD_MAX_BYTES) return null
    files.push({ name, mimeType, data: file.data })
  }
  return files
}

function readRequiredText<const Name extends string>(name: Name, value: unknown, maxLength: number) {
  const text = nonEmptyText(value, maxLength)
  return text === null ? null : ({ [name]: text } as Record<Name, string>)
}

function nonEmptyText(value: unknown, maxLength: number): string | null {
  return textOrNull(value, maxLength) || null
}

/** Text that is too long is rejected instead of cut, because half of a URL leads to another page. */
function textOrNull(value: unknown, maxLength: number): string | null {
  return typeof value === 'string' && value.length <= maxLength ? value : null
}

function finiteOr(value: unknown, fallback = 0): number {
  return Number.isFinite(value) ? (value as number) : fallback
}

function clampInteger(value: unknown, max: number): number {
  return clamp(Math.trunc(finiteOr(value)), 0, max)
}

function clamp(value: number, min: number, max: number): number {
  return Math.min(max, Math.max(min, value))
}
