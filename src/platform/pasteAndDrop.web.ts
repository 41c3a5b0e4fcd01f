// Handles pasted and dropped files on computers with a mouse. A dropped file that the app ignores would replace the app
// in the browser.

import { isTextField } from './isTyping.web'
import { hasMouse } from './mouse'
import type { InsertedFile, PasteOrDropHandler } from './pasteAndDrop'

export type { InsertedFile, PasteOrDropHandler }

/** Browsers give this name to a copied picture that isn't a file. */
const COPIED_PICTURE_NAME = 'image.png'

/**
 * The element of the app that the user is dragging, or null. Browsers treat a dragged picture like a file, but the
 * app's own pictures must not be inserted.
 */
let draggedNode: Node | null = null

const receivers: { fieldId: string; onFiles: PasteOrDropHandler }[] = []

export function onPasteOrDrop(fieldId: string, onFiles: PasteOrDropHandler): () => void {
  const receiver = { fieldId, onFiles }
  receivers.push(receiver)
  return () => {
    receivers.splice(receivers.indexOf(receiver), 1)
  }
}

export function installPasteAndDropListeners(): void {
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
  // Office programs copy text together with a picture of it. In this case, let the browser paste the text. For a copied
  // file, the text is just its name.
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
  // `dragend` is never sent if the dragged element was removed from the page. `draggedNode` is then outdated.
  const isOwn = draggedNode?.isConnected === true
  return hasMouse() && !isOwn && dataTransfer?.types.includes('Files') ? dataTransfer : null
}

function isTypingElsewhere(): boolean {
  const { activeElement } = document
  return isTextField(activeElement) && activeElement?.id !== receivers.at(-1)?.fieldId
}

/** Must be called while the event is handled. Afterwards, its data is gone. */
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
  receiver.onFiles(files, isTypingElsewhere())
}
