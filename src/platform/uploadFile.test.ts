/*
 * Aborts an upload while its blob is still being read, and expects a rejection without anything
 * being sent.
 */
import { expect, test, vi } from 'vitest'
import { uploadFile } from './uploadFile'

test('a file that is removed while the browser still reads it is not uploaded', async () => {
  // Answers at once, so an upload that did reach `send` would resolve and fail the test.
  const send = vi.fn(function (this: { onload?: () => void }) {
    this.onload?.()
  })
  vi.stubGlobal(
    'XMLHttpRequest',
    class {
      upload = {}
      status = 200
      open() {}
      send = send
    },
  )
  const removal = new AbortController()
  const upload = uploadFile({
    url: 'http://desk/attachments',
    headers: {},
    signal: removal.signal,
    body: { uri: URL.createObjectURL(new Blob(['tide'])) },
  })
  removal.abort()
  await expect(upload).rejects.toThrow('without a response')
  expect(send).not.toHaveBeenCalled()
})
