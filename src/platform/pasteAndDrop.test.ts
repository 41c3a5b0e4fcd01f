// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { listenForPasteAndDrop, onPasteOrDrop } from './pasteAndDrop.web'

vi.mock('./mouse', () => ({ hasMouse: () => true }))

test.each<[string, text: string, file: string, taken: string[]]>([
  ['a picture', '', 'image.png', ['']],
  ['table cells that come with a picture', 'High\tLow', 'image.png', []],
  ['a file that comes with its name', 'tide.png', 'tide.png', ['tide.png']],
  ['a file with the same name as copied pictures', '/home/me/image.png', 'image.png', ['']],
])('pasting %s inserts the right files', (_, text, name, taken) => {
  const file = new File(['…'], name)
  const items = [{ getAsFile: () => null }, { getAsFile: () => file, webkitGetAsEntry: () => null }]
  const clipboardData = { getData: () => text, files: [file], items }
  const paste = Object.assign(new Event('paste', { bubbles: true, cancelable: true }), { clipboardData })
  const take = vi.fn()
  const stop = onPasteOrDrop('field', take)
  document.body.dispatchEvent(paste)
  stop()
  expect(take.mock.calls.flatMap(([files]) => files.map((given: File) => given.name))).toEqual(taken)
  // Otherwise, the browser would insert the text, too.
  expect(paste.defaultPrevented).toBe(taken.length > 0)
})

test('dragging a picture within the app inserts no file, but the next drop does', () => {
  const items = [{ getAsFile: () => new File(['…'], 'tide.png'), webkitGetAsEntry: () => null }]
  const tell = (type: string) =>
    document.body.dispatchEvent(
      Object.assign(new Event(type, { bubbles: true }), { dataTransfer: { types: ['Files'], items } }),
    )
  const take = vi.fn()
  const stop = onPasteOrDrop('field', take)
  for (const type of ['dragstart', 'drop', 'dragend']) tell(type)
  expect(take).not.toHaveBeenCalled()
  tell('drop')
  stop()
  expect(take).toHaveBeenCalledOnce()
})

listenForPasteAndDrop()
