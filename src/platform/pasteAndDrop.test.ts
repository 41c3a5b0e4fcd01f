// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { listenForPasteAndDrop, onPasteOrDrop } from './pasteAndDrop.web'

vi.mock('./mouse', () => ({ hasMouse: () => true }))

test.each<[string, text: string, file: string, taken: string[]]>([
  ['a picture', '', 'image.png', ['']],
  ['cells of a table, with their picture', 'High\tLow', 'image.png', []],
  ['a file, with its name', 'tide.png', 'tide.png', ['tide.png']],
  ['a file that is called as pictures are', '/home/me/image.png', 'image.png', ['']],
])('of %s, what is meant is pasted', (_, text, name, taken) => {
  const file = new File(['…'], name)
  const items = [{ getAsFile: () => null }, { getAsFile: () => file, webkitGetAsEntry: () => null }]
  const clipboardData = { getData: () => text, files: [file], items }
  const paste = Object.assign(new Event('paste', { bubbles: true, cancelable: true }), { clipboardData })
  const take = vi.fn()
  const stop = onPasteOrDrop('field', take)
  document.body.dispatchEvent(paste)
  stop()
  expect(take.mock.calls.flatMap(([files]) => files.map((given: File) => given.name))).toEqual(taken)
  // Otherwise the browser would add the text.
  expect(paste.defaultPrevented).toBe(taken.length > 0)
})

test('a picture that is dragged within the app is no new file, but the next one is', () => {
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
