// The browser's twin, for who has a mouse. A file that nobody takes here is opened by the browser, in place of the app.
import type { GivenFile, TakeFiles } from './givenFiles'
import { isField } from './isTyping.web'
import { hasMouse } from './mouse'

export type { GivenFile, TakeFiles }

/** What browsers call a picture that was copied without a file. */
const COPIED_PICTURE = 'image.png'

/** What is dragged within the app: a picture of a reply is a file, too. */
let dragged: Node | null = null

const takers: { field: string; take: TakeFiles }[] = []

export function onFilesGiven(field: string, take: TakeFiles): () => void {
  const taker = { field, take }
  takers.push(taker)
  return () => {
    takers.splice(takers.indexOf(taker), 1)
  }
}

export function beginTakingFiles(): void {
  document.addEventListener('paste', paste)
  document.addEventListener('dragstart', ({ target }) => {
    dragged = target as Node
  })
  document.addEventListener('dragend', () => {
    dragged = null
  })
  document.addEventListener('dragenter', dragOver)
  document.addEventListener('dragover', dragOver)
  document.addEventListener('drop', drop)
}

function paste(event: ClipboardEvent): void {
  const data = event.clipboardData
  if (!data || !hasMouse() || isWritingElsewhere()) return
  const text = data.getData('text/plain').trim()
  const isPicture = [...data.files].every(({ name }) => name === COPIED_PICTURE)
  // Office programs copy a picture of their text with it. Beside a file stands its name.
  if (isPicture && text && !text.endsWith(COPIED_PICTURE)) return
  give(event, data, isPicture)
}

function dragOver(event: DragEvent): void {
  const data = filesOver(event)
  if (!data) return
  event.preventDefault()
  data.dropEffect = takers.length > 0 ? 'copy' : 'none'
}

function drop(event: DragEvent): void {
  const data = filesOver(event)
  if (!data) return
  event.preventDefault()
  give(event, data)
}

function filesOver({ dataTransfer }: DragEvent): DataTransfer | null {
  // Nobody hears the end of a drag whose picture has left the page.
  const isOwn = dragged?.isConnected === true
  return hasMouse() && !isOwn && dataTransfer?.types.includes('Files') ? dataTransfer : null
}

function isWritingElsewhere(): boolean {
  const { activeElement } = document
  return isField(activeElement) && activeElement?.id !== takers.at(-1)?.field
}

/** Within the event: afterwards its data is gone. */
function give(event: Event, { items }: DataTransfer, isNameless = false): void {
  const taker = takers.at(-1)
  if (!taker) return
  const files = [...items].flatMap((item): GivenFile[] => {
    const file = item.getAsFile()
    if (!file) return []
    const { name, type, size } = file
    const isFolder = item.webkitGetAsEntry()?.isDirectory === true
    return [{ uri: URL.createObjectURL(file), name: isNameless ? '' : name, mimeType: type, size, isFolder }]
  })
  if (files.length === 0) return
  event.preventDefault()
  taker.take(files, isWritingElsewhere())
}
