// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { installPasteAndDropListeners, onPasteOrDrop } from './pasteAndDrop.web'

// Vitest hoists this above the imports. Without a mouse, the handlers would ignore each paste and
// drop.
vi.mock('./mouse', () => ({ hasMouse: () => true }))

// An empty name stands for a copied picture. In the last case, the path ends with `image.png`, so
// it isn't taken for text to paste.
test.each<[string, text: string, file: string, insertedNames: string[]]>([
  ['a picture', '', 'image.png', ['']],
  ['table cells that come with a picture', 'High\tLow', 'image.png', []],
  ['a file that comes with its name', 'tide.png', 'tide.png', ['tide.png']],
  ['a file with the same name as copied pictures', '/home/me/image.png', 'image.png', ['']],
])('pasting %s inserts the right files', (_, text, name, insertedNames) => {
  const file = new File(['…'], name)
  // The first item has no file and must be skipped before `webkitGetAsEntry` is called, which it
  // lacks.
  const items = [{ getAsFile: () => null }, { getAsFile: () => file, webkitGetAsEntry: () => null }]
  const clipboardData = { getData: () => text, files: [file], items }
  // Must bubble to reach the listeners on `document`, and be cancelable, or `defaultPrevented`
  // would stay false.
  const paste = Object.assign(new Event('paste', { bubbles: true, cancelable: true }), { clipboardData })
  const take = vi.fn()
  const stop = onPasteOrDrop('field', take)
  document.body.dispatchEvent(paste)
  stop()
  expect(take.mock.calls.flatMap(([files]) => files.map((insertedFile: File) => insertedFile.name))).toEqual(
    insertedNames,
  )
  // Otherwise, the browser would insert the text, too.
  expect(paste.defaultPrevented).toBe(insertedNames.length > 0)
})

test('dragging a picture within the app inserts no file, but the next drop does', () => {
  const items = [{ getAsFile: () => new File(['…'], 'tide.png'), webkitGetAsEntry: () => null }]
  const dispatchDragEvent = (type: string) =>
    document.body.dispatchEvent(
      Object.assign(new Event(type, { bubbles: true }), { dataTransfer: { types: ['Files'], items } }),
    )
  const take = vi.fn()
  const stop = onPasteOrDrop('field', take)
  // `dragstart` records the body, which stays connected, so this drop counts as the app's own
  // until `dragend` clears it.
  for (const type of ['dragstart', 'drop', 'dragend']) dispatchDragEvent(type)
  expect(take).not.toHaveBeenCalled()
  dispatchDragEvent('drop')
  stop()
  expect(take).toHaveBeenCalledOnce()
})

// Runs while the tests are being collected, so the listeners exist before the first test body
// starts.
installPasteAndDropListeners()
