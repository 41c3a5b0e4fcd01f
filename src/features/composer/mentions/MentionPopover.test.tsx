// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { MentionPopover } from './MentionPopover'

/**
 * The first name is a prefix of the second, so the cases can tell a complete name from the
 * beginning of a longer one.
 */
const candidates = ['小满', '小满茶铺', 'Mail'].map(label => ({ id: label, label, category: 'bot' as const }))

test.each([
  ['小满', ['@小满', '@小满茶铺']],
  ['小满茶', ['@小满茶铺']],
  ['小满请回信', null],
  ['大满', []],
  ['Mailbox', []],
])('what is offered for "@%s"', async (query, names) => {
  // React's `act` expects this global, and warns without it.
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const host = document.createElement('div')
  const root = createRoot(host)
  const none = () => {}
  await act(async () =>
    root.render(<MentionPopover open query={query} candidates={candidates} onSelect={none} onClose={none} />),
  )
  const labels = [...host.querySelectorAll('[aria-label^="@"]')].map(row => row.getAttribute('aria-label'))
  // Null stands for a popover that rendered no text at all, while an empty list means it rendered
  // without suggestion rows.
  expect(host.textContent ? labels : null).toEqual(names)
  await act(async () => root.unmount())
})
