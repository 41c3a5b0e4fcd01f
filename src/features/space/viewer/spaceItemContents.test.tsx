// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest'
import { pageText, renderRows, unmount } from '@/features/transcript/testing/renderRows'
import { displayedItemMarkdown, mediaOf } from './parseItemContent'
import { FileItemContent } from './spaceItemContents'

// Vitest hoists this mock above the imports, so the components load without the real router.
vi.mock('expo-router', () => ({ router: {} }))
// The test searches the whole document, so a tree left from an earlier row could supply the wrong
// link.
afterEach(unmount)

// An undefined name means that no link may appear, as for the address that isn't a web link.
test.each([
  ['[Tide table](https://example.com/tides.pdf)', 'Tide table'],
  ['https://example.com/tides.pdf', 'example.com/tides.pdf'],
  ['{"url":"https://example.com/tides.pdf","name":"tides.pdf"}', 'tides.pdf'],
  ['{"url":"javascript:alert(1)"}', undefined],
])('a page of the kind "file" with the content %s shows the link %s', async (text, name) => {
  // The cast lets a partial object stand in for the full content type.
  const content = { page: { content: text }, drafts: [] } as never
  const media = mediaOf({ id: 'a', kind: 'file', source: 'page' }, content, 'file', 'Tides')
  const markdown = displayedItemMarkdown(content, media)
  await renderRows(<FileItemContent title="Tides" media={media} markdown={markdown} />)
  const link = document.querySelector('[role=link], a')
  expect(link?.textContent).toBe(name)
  // Checks both directions: the message appears exactly when there is no link.
  expect(pageText().includes('cannot be previewed')).toBe(name === undefined)
})
