// @vitest-environment happy-dom
import { createContext, type PropsWithChildren } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { renderRows, unmount } from '@/features/transcript/testing/renderRows'
import { ContentWithError } from './ContentWithError'
import { DocumentScreen } from './DocumentScreen'

/**
 * Vitest moves `vi.mock` calls above the imports, so values that their factories use must be
 * hoisted too.
 */
const HEADER_HEIGHT = vi.hoisted(() => 72)
/**
 * Shared by the mocked `useFileText` and the last test, which sets `refusal` before it renders.
 */
const query = vi.hoisted(() => ({
  data: { title: 'Letter', body: 'Oil the lamp' },
  refusal: null as string | null,
}))
vi.mock('expo-router/react-navigation', () => ({ HeaderHeightContext: createContext(HEADER_HEIGHT) }))
vi.mock('expo-router', () => ({ Stack: { Screen: () => null } }))
// Copies `query` at each call, so a render sees the refusal set just before. There is no `file` in
// the data, so the document is shown as text.
vi.mock('@/features/media/useMediaCommand', () => ({ useFileText: () => ({ ...query, isOutdated: false }) }))
vi.mock('@/features/connection/ShowNewerVersionButton', () => ({ ShowNewerVersionButton: () => null }))
vi.mock('@/features/markdown/Markdown', () => ({ Markdown: ({ text }: { text: string }) => <p>{text}</p> }))
vi.mock('@/ui/navigation/headerComponents', () => ({ HeaderBlur: () => null }))
vi.mock('./MarkdownFileLinksProvider', () => ({
  MarkdownFileLinksProvider: ({ children }: PropsWithChildren) => children,
}))
// The tests read the whole document, so nothing from the case before may remain in it.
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
  // The child is a bare `<br>`, so any text in the body can only come from the error.
  expect(document.body.textContent).toBe(expectedText)
})

test.each([null, 'No such file'])(
  'a document leaves room for the header only once with the error %j',
  async refusal => {
    query.refusal = refusal
    await renderRows(<DocumentScreen documentId="letter" />)
    // An element whose padding can't be parsed gives NaN, which counts as 0.
    const paddings = [...document.querySelectorAll('*')].map(
      element => Number.parseFloat(getComputedStyle(element).paddingTop) || 0,
    )
    // Without an error, the text's own padding is 72 + 12 = 84. With one, the error takes the 72
    // and the text keeps only 12. Two matches would mean a doubled gap, none would mean content
    // behind the header.
    expect(paddings.filter(padding => padding >= HEADER_HEIGHT)).toHaveLength(1)
  },
)
