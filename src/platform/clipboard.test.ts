// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { clipboard } from './clipboard.web'

test('over plain HTTP, copying succeeds only if the browser sends a copy event, no matter what `execCommand` returns', async () => {
  // An empty `navigator` has no `clipboard`, which sends `writeText` down its copy-event path.
  vi.stubGlobal('navigator', {})
  const copied = new DataTransfer()
  // Claims success without dispatching an event, so the copy listener never runs and `writeText`
  // throws.
  document.execCommand = () => true
  await expect(clipboard.writeText('Lamp')).rejects.toThrow()
  document.execCommand = () =>
    document.dispatchEvent(new ClipboardEvent('copy', { clipboardData: copied, cancelable: true }))
  await clipboard.writeText('Lamp')
  expect(copied.getData('text/plain')).toBe('Lamp')
})
