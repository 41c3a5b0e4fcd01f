// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ConnectionContext, type ConnectionValue } from '@/features/connection/useConnection'
import type { FileEntry } from '@/tarn/conversation/conversationTypes'
import { FileCards } from './FileCards'
import { viewedImages } from './openFile'
import { getViewerVersions } from './viewedImageMetadata'

// Renders the cards into a detached element, with a fake connection in place of a computer, and
// checks the visible text and what the image viewer receives. The tests steer the result through
// the answers of the command mock and by replacing the current connection. Vitest moves this mock
// above the imports, so the code under test gets the fake router.
vi.mock('expo-router', () => ({ router: { push: vi.fn() } }))

/**
 * By default, a file whose details are requested is reported as missing, and other commands fail.
 * Tests that need another answer queue it for a single call.
 */
const command = vi.fn(async (name: string) => {
  if (name !== 'media.info') throw new Error('Not now')
  return { missing: true }
})
const connection = { era: {}, deviceKey: 'phone', connected: true, command } as unknown as ConnectionValue
const listeners = new Set<() => void>()
let currentConnection = connection
const source = {
  subscribe: (listener: () => void) => {
    listeners.add(listener)
    return () => listeners.delete(listener)
  },
  // Read at the time of the call, so a test can replace the connection first and notify the
  // listeners afterwards.
  value: () => currentConnection,
}

let host: HTMLElement
let root: ReturnType<typeof createRoot>
beforeEach(() => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  host = document.createElement('div')
  root = createRoot(host)
})
// Unmounting within act runs the effect cleanups, so components of one test don't react during the
// next.
afterEach(() => act(async () => root.unmount()))

/**
 * A second call in the same test updates the mounted cards instead of starting afresh. Awaiting
 * act lets effects and settled promises finish before the checks.
 */
const renderCards = (files: FileEntry[]) =>
  act(async () =>
    root.render(
      <ConnectionContext value={source}>
        <FileCards files={files} />
      </ConnectionContext>,
    ),
  )
/**
 * If no button matches, nothing is clicked and no error is thrown, so only a later check can
 * reveal a wrong name.
 */
const press = (name: string) =>
  act(async () =>
    [...host.querySelectorAll<HTMLElement>('button,[role=button]')]
      .find(each => each.getAttribute('aria-label') === name || each.textContent === name)
      ?.click(),
  )
const file = (name: string, size?: number): FileEntry => ({
  id: name,
  name,
  ...(size !== undefined && { size }),
  ref: { path: name, threadId: 'chat' },
})

test('shows images as tiles, with the number of hidden ones on the last tile, and opens all of them in the viewer', async () => {
  await renderCards(['1.png', '2.png', '3.png', '4.png', '5.png', '6.png'].map(name => file(name)))
  // No layout is measured here, so the initial three columns apply: 6 images - 3 tiles = 3 hidden.
  expect(host.textContent).toBe('+3')
  await press('3.png')
  expect(viewedImages()).toMatchObject({ files: { length: 6 }, index: 2 })
  expect(getViewerVersions()).toHaveLength(6)
  expect(getViewerVersions()[0]).toEqual({ fileId: '1.png', threadId: 'chat', conversationId: 'chat' })
})

test('shows four other files, and the rest on request', async () => {
  // 1536 bytes / 1024 = 1.50 KB. Five files are one more than the four rows shown at first.
  await renderCards(['a.pdf', 'b.ts', 'c', 'd.zip', 'e.csv'].map(name => file(name, 1536)))
  expect(host.textContent).toContain('a.pdfPDF · 1.50 KBb.tsTS · 1.50 KBcCode · 1.50 KB')
  expect(host.textContent).not.toContain('e.csv')
  await press('Show 1 more')
  expect(host.textContent).toContain('e.csv')
  await press('Show fewer')
  expect(host.textContent).not.toContain('e.csv')
  expect(command).not.toHaveBeenCalledWith('media.info', expect.anything())
})

test('a file that no longer exists on the computer has no card, unless it is a text file', async () => {
  await renderCards([file('gone.pdf')])
  expect(host.textContent).toBe('')
  await renderCards([file('gone.md')])
  expect(host.textContent).toBe('gone.mdMarkdown')
})

test.each([
  ['one card for an absolute path', '/shop/docs/plan.md', ['shop', 'shop'], 1],
  ['one card for a relative path', 'docs/plan.md', ['farm', 'farm'], 1],
  ['two cards for two projects', 'docs/plan.md', ['bakery', 'garage'], 2],
])('a file that is named in two ways has %s', async (_, path, projectIds, cards) => {
  const found = { paths: [path] } as never
  // One answer for each of the two entries. Later calls get the default answer again, but a
  // Markdown file keeps its card even when it is missing.
  command.mockResolvedValueOnce(found).mockResolvedValueOnce(found)
  const names = ['./docs/plan.md', 'docs/plan.md']
  await renderCards(
    names.map((named, i) => ({
      id: named,
      name: 'plan.md',
      ref: { path: named, named, projectId: projectIds[i] },
    })),
  )
  expect(host.textContent).toBe('plan.mdMarkdown'.repeat(cards))
})

test('requests the details of files again when the computer connects after the chat was shown', async () => {
  command.mockRejectedValueOnce(new Error('Not paired'))
  currentConnection = { ...connection, connected: false }
  await renderCards([file('early.pdf')])
  expect(host.textContent).toContain('early.pdf')
  // Has to come before the notification, because the listeners read the connection again when they
  // are called.
  currentConnection = connection
  await act(async () => {
    for (const notify of listeners) notify()
  })
  expect(host.textContent).toBe('')
})
