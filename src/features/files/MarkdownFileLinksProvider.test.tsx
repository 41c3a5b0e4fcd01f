// @vitest-environment happy-dom
import { act } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { Markdown } from '@/features/markdown/Markdown'
import { viewedImages } from '@/features/media/openFile'
import { renderRows, unmount } from '@/features/transcript/testing/renderRows'
import { MarkdownFileLinksProvider } from './MarkdownFileLinksProvider'

/**
 * `vi.mock` is moved above the imports, so the function that its factory uses has to be created in
 * `vi.hoisted` as well.
 */
const push = vi.hoisted(() => vi.fn())
vi.mock('expo-router', () => ({ router: { push }, usePathname: () => '/' }))
afterEach(unmount)

/**
 * The part of the route parameters that both cases expect for the localhost link. A `threadId` is
 * added only when the base has one.
 */
const preview = { url: 'http://localhost:3000/' }

// Without a base, the click on `b.md` must not navigate, so four links give only three calls. With
// the folder `/shop/docs`, the same link becomes `/shop/docs/b.md`, while the absolute path and
// the `~` path stay as they are.
test.each([
  [null, [preview, { path: '/shop/a.md' }, { path: '~/c.md' }]],
  [
    { threadId: 'chat', folder: '/shop/docs' },
    [
      { ...preview, threadId: 'chat' },
      { path: '/shop/a.md', threadId: 'chat' },
      { path: '/shop/docs/b.md', threadId: 'chat' },
      { path: '~/c.md', threadId: 'chat' },
    ],
  ],
])('links in a text open previews and files, relative to %j', async (relativePathBase, expectedParams) => {
  // The mock is shared by all cases, so calls from an earlier one would be counted here.
  push.mockClear()
  await renderRows(
    <MarkdownFileLinksProvider relativePathBase={relativePathBase}>
      <Markdown text="[the shop](http://localhost:3000/) [a](/shop/a.md) [b](b.md) [c](~/c.md)" />
    </MarkdownFileLinksProvider>,
  )
  // The links are clicked one after the other, because the expected calls are compared in document
  // order.
  for (const link of document.querySelectorAll<HTMLElement>('[role=link]'))
    await act(async () => link.click())
  expect(push.mock.calls.map(([{ params }]) => params)).toEqual(expectedParams)
})

test.each(['chart.png', '/shop/chart.png'])(
  'the picture %s in a text without a folder opens in the image viewer, with its own title',
  async path => {
    push.mockClear()
    await renderRows(
      <MarkdownFileLinksProvider relativePathBase={null}>
        <Markdown text={`![The chart](${path})`} />
      </MarkdownFileLinksProvider>,
    )
    await act(async () => document.querySelector<HTMLElement>('[role=link]')?.click())
    await vi.waitFor(() => expect(push).toHaveBeenCalledWith('/viewer'))
    expect(viewedImages().files).toEqual([{ id: path, name: 'The chart', ref: { path } }])
  },
)
