// @vitest-environment happy-dom
import { act } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { Markdown } from '@/features/markdown/Markdown'
import { renderRows, unmount } from '@/features/transcript/testing/renderRows'
import { MarkdownFileLinksProvider } from './MarkdownFileLinksProvider'

const push = vi.hoisted(() => vi.fn())
vi.mock('expo-router', () => ({ router: { push }, usePathname: () => '/' }))
afterEach(unmount)

const preview = { url: 'http://localhost:3000/' }

test.each([
  [null, [preview, { path: '/shop/a.md' }]],
  [
    { threadId: 'chat', folder: '/shop/docs' },
    [
      { ...preview, threadId: 'chat' },
      { path: '/shop/a.md', threadId: 'chat' },
      { path: '/shop/docs/b.md', threadId: 'chat' },
    ],
  ],
])('links in a text open previews and files, relative to %j', async (relativePathBase, expectedParams) => {
  push.mockClear()
  await renderRows(
    <MarkdownFileLinksProvider relativePathBase={relativePathBase}>
      <Markdown text="[the shop](http://localhost:3000/) [a](/shop/a.md) [b](b.md)" />
    </MarkdownFileLinksProvider>,
  )
  for (const link of document.querySelectorAll<HTMLElement>('[role=link]'))
    await act(async () => link.click())
  expect(push.mock.calls.map(([{ params }]) => params)).toEqual(expectedParams)
})
