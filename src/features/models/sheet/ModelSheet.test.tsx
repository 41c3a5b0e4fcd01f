// @vitest-environment happy-dom
import { act, type ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import type { ModelPickerState } from '../picker/useModelPicker'
import { ModelSheet } from './ModelSheet'

const model = { id: 'opus', harness: 'claude', name: 'Opus', settings: [] }
const home = { id: 'home', provider: 'claude', label: 'Home' }
/**
 * Vitest moves `vi.mock` calls above the imports, so the holder must be hoisted too. The mocked
 * hook reads `current` on each call, which lets the test swap the picker between two renders.
 */
const picker = vi.hoisted(() => ({ current: {} as ModelPickerState }))
vi.mock('../picker/useModelPicker', () => ({ useModelPicker: () => picker.current }))
vi.mock('../picker/useModelPickerActions', () => ({
  useModelPickerActions: () => ({}),
  useModelDiscovery: () => {},
}))
// Two empty modules are enough here: the query stays empty, so `modelMatchesQuery` isn't called,
// and a single model is too few for the search field to appear.
vi.mock('../picker/ModelPickerView', () => ({}))
vi.mock('@/ui/search/SearchField', () => ({}))
vi.mock('../catalog/useModelCatalog', () => ({ latestModelCatalogOf: () => null }))
vi.mock('../accounts/useAccountUsage', () => ({ useModelPickerAccountUsage: () => ({}) }))
// Fixed text, so the assertions can tell the sub panel from the main page.
vi.mock('../panels/ModelPickerSubPanel', () => ({ ModelPickerSubPanel: () => 'The accounts' }))
vi.mock('@/features/connection/useConnection', () => ({ useConnection: () => ({}) }))
vi.mock('@/features/connection/useConnectionLine', () => ({ useOffline: () => false }))
vi.mock('@/features/connection/usePolledQuery', () => ({ usePolledQuery: () => ({ data: null }) }))
vi.mock('@/features/connection/MissingContentNotice', () => ({ MissingContentNotice: () => null }))
vi.mock('@/features/sessions/choice/defaultModels', () => ({ useDefaultModel: () => undefined }))
vi.mock('@/ui/keyboard/KeyboardAvoid', () => ({
  KeyboardAvoidScroll: ({ children }: { children: ReactNode }) => children,
}))
vi.mock('@/ui/navigation/BackOrCloseButton', () => ({ BackOrCloseButton: () => null }))
// Renders the title as a heading, which `show` reads back, and puts the content directly in the
// host element.
vi.mock('@/ui/sheets/BottomSheet', () => ({
  BottomSheet: ({ title, children }: { title: string; children: ReactNode }) => [
    <h1 key="title">{title}</h1>,
    <div key="content">{children}</div>,
  ],
}))

/**
 * Just the accounts vary between renders. The object has only the fields that this test needs,
 * hence the cast.
 */
const pickerWith = (providerAccounts: object[]) =>
  ({
    catalog: { harnesses: [{ id: 'claude', label: 'Claude' }], models: [model], runtimeModes: [] },
    choice: { harness: 'claude', model: 'opus', modelSettings: {} },
    model,
    options: [],
    providerAccounts,
    accountId: 'home',
    error: null,
  }) as unknown as ModelPickerState

test('if the open page loses its content, the sheet returns to the main page with its title', async () => {
  // Tells React that updates are wrapped in `act`. Without it, React logs warnings.
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const host = document.createElement('div')
  const root = createRoot(host)
  // Renders into the same root each time, so the sheet keeps its open panel between calls. The
  // last step depends on that.
  const show = async (providerAccounts: object[]) => {
    picker.current = pickerWith(providerAccounts)
    await act(async () => root.render(<ModelSheet projectId="p" open onClose={() => {}} />))
    return host.querySelector('h1')?.textContent
  }
  expect(await show([home, { ...home, id: 'work', label: 'Work' }])).toBe('Choose model')
  const rows = [...host.querySelectorAll<HTMLElement>('[role=button]')]
  await act(async () => rows.find(({ textContent }) => textContent?.startsWith('Account'))?.click())
  // The heading "Account" directly followed by the text of the mocked sub panel. The back button
  // is mocked to render nothing.
  expect(host.textContent).toBe('AccountThe accounts')
  // Without accounts, the account page is no longer available. The body must report this to the
  // sheet, or the heading would still say "Account" above the main page.
  expect(await show([])).toBe('Choose model')
  await act(async () => root.unmount())
})
