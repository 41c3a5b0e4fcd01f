// @vitest-environment happy-dom
import { createContext } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { renderRows, unmount } from '@/features/transcript/testing/renderRows'
import { ContentWithError } from './ContentWithError'

vi.mock('expo-router/react-navigation', () => ({ HeaderHeightContext: createContext(0) }))
afterEach(unmount)

test.each([
  ['above the text of a deleted file', { data: 'text', isOutdated: false }, 'No such file'],
  [
    'only after the button for a newer version, which would cover the error',
    { data: 'text', isOutdated: true },
    '',
  ],
  ['by the content if there is no text', { data: null, isOutdated: false }, ''],
])('an error is shown %s', async (_, state, expectedText) => {
  await renderRows(
    <ContentWithError query={{ ...state, refusal: 'No such file' }}>
      <br />
    </ContentWithError>,
  )
  expect(document.body.textContent).toBe(expectedText)
})
