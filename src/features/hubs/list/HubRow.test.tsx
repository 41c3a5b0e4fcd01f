// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { type Hub, hubShape } from '@/tarn/hubs/hubProjects'
import { HubRow } from './HubRow'

// The menu plays no part in the description under test, so it gets no sections.
vi.mock('./useHubRowMenu', () => ({ useHubRowMenu: () => [] }))
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

// Each case gives the notification mode, the state of the hub and the texts in the order they are
// read. When the project needs the user, the label for working is left out, so "Needs you" stands
// alone.
test.each([
  ['all', { working: true }, ['Working…', '4m']],
  ['all', { working: true, needsYouCount: 1 }, ['Needs you']],
  ['muted', { working: true }, ['4m']],
  ['all', {}, ['4m']],
] as const)('a screen reader reads what a project row shows: %s, %o', async (mode, state, expectedTexts) => {
  const host = document.createElement('div')
  const root = createRoot(host)
  const row = { pinned: false, notificationMode: mode, age: '4m', onOpen: vi.fn(), onChanged: vi.fn() }
  const season = hubShape({ id: 'season', name: 'Season', ...state }) as Hub
  await act(async () => root.render(<HubRow hub={season} {...row} />))
  const ids = host.querySelector('[aria-label="Season"]')!.getAttribute('aria-describedby')!.split(' ')
  // An attribute selector accepts any character in an id, while some would need escaping after
  // `#`.
  const described = ids.map(id => host.querySelector(`[id="${id}"]`)!)
  // The dot has a label but no text, and the state has text but no label.
  expect(described.map(part => part.getAttribute('aria-label') ?? part.textContent)).toEqual(expectedTexts)
  await act(async () => root.unmount())
})
