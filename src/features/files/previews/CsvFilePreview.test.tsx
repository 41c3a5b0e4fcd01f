// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { CsvFilePreview } from './CsvFilePreview'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
// `data: null` without `loading` takes the component past the computer's version and the loader,
// to the table it parses from `inlineText`.
vi.mock('@/features/media/useMediaCommand', () => ({ useMediaCommand: () => ({ data: null }) }))

// The text has a header and one row, hence 1 of 1. `toBe` compares the whole text, so the notice
// must be the only text in the host.
test.each([
  [true, 'The rest of this file is too long to show here.'],
  [false, 'Showing 1 of 1 rows'],
])('says whether rows are missing (file cut off: %s)', async (truncated, expectedText) => {
  const host = document.createElement('div')
  const root = createRoot(host)
  const file = { id: 'tides', name: 'tides.csv', ref: { attachmentId: 'tides' } }
  const props = { file, truncated, inlineText: 'day,tide\nmon,high', error: null, retry: () => {} }
  await act(async () => root.render(<CsvFilePreview {...props} />))
  expect(host.textContent).toBe(expectedText)
  await act(async () => root.unmount())
})
