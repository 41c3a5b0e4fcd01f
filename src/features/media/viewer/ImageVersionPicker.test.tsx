// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { ImageVersionPicker } from './ImageVersionPicker'

// Thumbnails render no image, so the text content of the host consists of the two captions alone.
vi.mock('../RemoteImage', () => ({ RemoteImage: () => null }))
vi.mock('./usePreviewSource', () => ({ usePreviewSource: () => null }))

// The expected text joins both captions without a space, because `textContent` concatenates
// neighboring elements.
test.each([
  ['no other', null, 'Original2 of 2'],
  ['the first', 'red.png', 'Edited from previous2 of 2'],
])('labels the second of two images correctly if it was made from %s', async (_, parentJobId, label) => {
  // React warns about `act` unless this global flag is set.
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const versions = ['red.png', 'gold.png'].map(name => ({
    file: { id: name, name, ref: { path: name } },
    meta: { fileId: name, jobId: name, parentJobId: name === 'gold.png' ? parentJobId : null },
  }))
  const host = document.createElement('div')
  const root = createRoot(host)
  await act(async () =>
    root.render(
      <ImageVersionPicker versions={versions} selectedVersion={versions[1]!} onSelect={() => {}} />,
    ),
  )
  expect(host.textContent).toBe(label)
  // Unmounting inside `act` flushes the effect cleanups before the test ends.
  await act(async () => root.unmount())
})
