// The browser's twin, for who has a mouse. A file that nobody takes here is opened by the browser, in place of the app.

import { isTextField } from './isTyping.web'
import { hasMouse } from './mouse'
import type { InsertedFile, PasteOrDropHandler } from './pasteAndDrop'

export type { InsertedFile, PasteOrDropHandler as InsertFilesHandler }

/** What browsers call a picture that was copied without a file. */
const COPIED_PICTURE_NAME = 'image.png'

/** What is dragged within the app: a picture of a reply is a file, too. */
let draggedNode: Node | null = null

const receivers: { field: string; take: PasteOrDropHandler }[] = []

export function onPasteOrDrop(fieldId: string, onFiles: PasteOrDropHandler): () => void {
  const receiver = { field: fieldId, take: onFiles }
  receivers.push(receiver)
  return () => {
    receivers.splice(receivers.indexOf(receiver), 1)
  }
}

export function listenForPasteAndDrop(): void {
  document.addEventListener('paste', onPaste)
  document.addEventListener('dragstart', ({ target }) => {
    draggedNode = target as Node
  })
  document.addEventListener('dragend', () => {
    draggedNode = null
  })
  document.addEventListener('dragenter', onDragOver)
  document.addEventListener('dragover', onDragOver)
  document.addEventListener('drop', onDrop)
}

function onPaste(event: ClipboardEvent): void {
  const data = event.clipboardData
  if (!data || !hasMouse() || isTypingElsewhere()) return
  const text = data.getData('text/plain').trim()
  const isPicture = [...data.files].every(({ name }) => name === COPIED_PICTURE_NAME)
  // Office programs copy a picture of their text with it. Beside a file stands its name.
  if (isPicture && text && !text.endsWith(COPIED_PICTURE_NAME)) return
  insertFiles(event, data, isPicture)
}

function onDragOver(event: DragEvent): void {
  const data = externalFilesOf(event)
  if (!data) return
  event.preventDefault()
  data.dropEffect = receivers.length > 0 ? 'copy' : 'none'
}

function onDrop(event: DragEvent): void {
  const data = externalFilesOf(event)
  if (!data) return
  event.preventDefault()
  insertFiles(event, data)
}

function externalFilesOf({ dataTransfer }: DragEvent): DataTransfer | null {
  // Nobody hears the end of a drag whose picture has left the page.
  const isOwn = draggedNode?.isConnected === true
  return hasMouse() && !isOwn && dataTransfer?.types.includes('Files') ? dataTransfer : null
}

function isTypingElsewhere(): boolean {
  const { activeElement } = document
  return isTextField(activeElement) && activeElement?.id !== receivers.at(-1)?.field
}

/** Within the event: afterwards its data is gone. */
function insertFiles(event: Event, { items }: DataTransfer, isNameless = false): void {
  const receiver = receivers.at(-1)
  if (!receiver) return
  const files = [...items].flatMap((item): InsertedFile[] => {
    const file = item.getAsFile()
    if (!file) return []
    const { name, type, size } = file
    const isFolder = item.webkitGetAsEntry()?.isDirectory === true
    return [{ uri: URL.createObjectURL(file), name: isNameless ? '' : name, mimeType: type, size, isFolder }]
  })
  if (files.length === 0) return
  event.preventDefault()
  receiver.take(files, isTypingElsewhere())
}
