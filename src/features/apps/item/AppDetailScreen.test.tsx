// @vitest-environment happy-dom
import { act, type ReactNode } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AppItem, AppSource } from '@/tarn/apps/appsListingTypes'
import { ManualClock } from '@/tarn/testing/manualClock'
import { AppListCache } from '../appListCache'
import { AppsStore } from '../appsStore'
import { AppsContext } from '../useApps'
import { AppDetailScreen } from './AppDetailScreen'

// Vitest hoists these mocks above the imports, so the screen imported at the top already gets the
// replacements. They leave the store, the list cache and the sign-in form real, which are the
// parts that both tests exercise.
vi.mock('expo-router', () => ({ router: {}, Stack: { Screen: () => null } }))
vi.mock('expo-router/react-navigation', () => ({ HeaderHeightContext: {} }))
// Must equal `harbour.id`. The screen looks the item up by this id, so an empty connectors list
// gives the "missing" page and a list with `harbour` gives the item page.
vi.mock('@/ui/navigation/useRouteParams', () => ({ useRouteParams: () => ({ id: 'connector:harbour' }) }))
// Renders the children with nothing around them, so that `host.textContent` holds only what the
// screen itself shows.
vi.mock('@/ui/settings/SettingsPage', () => ({
  SettingsPage: ({ children }: { children: ReactNode }) => children,
  SettingsRow: () => null,
}))
vi.mock('@/ui/settings/androidBackHeader', () => ({ androidBackHeader: () => ({}) }))
vi.mock('@/ui/forms/confirmDiscard', () => ({ useUnsavedInput: () => {} }))
vi.mock('@/features/shell/useInterceptBack', () => ({ useInterceptBack: () => {} }))
vi.mock('@/features/connection/MissingContentNotice', () => ({ MissingContentNotice: () => null }))
vi.mock('@/features/connection/useConnection', () => ({ useConnection: () => ({}) }))
vi.mock('@/features/connection/useConnectionLine', () => ({ useNotAvailableOfflineMessage: () => null }))
vi.mock('@/features/connection/usePolledQuery', () => ({ usePolling: () => {} }))
vi.mock('../qr/ServicePluginQrSheet', () => ({ ServicePluginQrSheet: () => null }))
vi.mock('./AppDetailRows', () => ({ AppDetailRows: () => null }))
vi.mock('./UseAppInChat', () => ({ UseAppInChat: () => null }))
// The empty detail has no `fields`, so the form falls back to the fields of the list item.
vi.mock('./useAppDetail', () => ({ useAppDetail: () => ({ detail: {}, isLoading: false }) }))
vi.mock('./useServiceSignInStatus', () => ({ useServiceSignInStatus: () => ({ status: null }) }))

/**
 * Not added and signed in to by fields, so the page offers the form with exactly one input.
 */
const harbour: AppItem = {
  id: 'connector:harbour',
  kind: 'connector',
  name: 'Harbour',
  description: '',
  category: 'productivity',
  featured: false,
  icon: {},
  state: 'available',
  signIn: 'fields',
  fields: [{ name: 'secret', label: 'Client secret', required: true, secret: true }],
  ref: { kind: 'connector', presetId: 'harbour', connectorId: null },
  links: [],
}

let connectors: AppItem[]
let store: AppsStore
/**
 * Awaited before the skills list is answered. A test replaces it to hold that one list back while
 * the others finish.
 */
let listSkills: () => Promise<void>
let host: HTMLElement
let root: Root

beforeEach(() => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  connectors = []
  listSkills = async () => {}
  // Reads `connectors` at the time of each request, so a test changes what the next refresh
  // returns by assigning the variable again.
  const command = async (_: string, { source }: { source?: AppSource }) => {
    if (source === 'skills') await listSkills()
    return { items: source === 'connectors' ? connectors : [], notices: [] }
  }
  const app = { state: () => 'active', onChange: () => () => {} }
  const phone = { command: command as never, clock: new ManualClock(), app, open: async () => {} }
  store = new AppsStore(phone, new AppListCache())
  host = document.createElement('div')
  root = createRoot(host)
})
afterEach(() => act(async () => root.unmount()))

const show = () =>
  act(async () => {
    // Started inside `act`, so that the updates from loading are applied before a test looks at
    // the page.
    store.start()
    root.render(
      <AppsContext value={store}>
        <AppDetailScreen />
      </AppsContext>,
    )
  })

test('an item counts as missing only when all lists have been loaded again', async () => {
  await show()
  expect(host.textContent).toBe('This item is no longer available.')
  let finishSkills = () => {}
  listSkills = () => new Promise(resolve => (finishSkills = resolve))
  // Not awaited, because the skills request stays pending until `finishSkills` is called below.
  await act(async () => void store.refresh())
  // Three of the lists' answers may be in by now, but the item must not be called missing while
  // one is outstanding.
  expect(host.textContent).toBe('')
  expect(host.querySelector('[role=progressbar]')).not.toBeNull()
  await act(async () => finishSkills())
  expect(host.textContent).toBe('This item is no longer available.')
})

test('entered credentials are cleared when the user has signed in', async () => {
  connectors = [harbour]
  await show()
  const field = () => host.querySelector('input')
  await act(async () => {
    const input = field()!
    // React remembers the last value set through the input element's own property and ignores an
    // input event that brings no change. The setter of the prototype bypasses that record, so the
    // event below reaches the change handler.
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(input, 'lamp')
    input.dispatchEvent(new Event('input', { bubbles: true }))
  })
  const stateChanges = async (state: AppItem['state']) => {
    connectors = [{ ...harbour, state }]
    await act(() => store.refresh())
    return field()?.value
  }
  expect(await stateChanges('attention'), 'not signed in yet').toBe('lamp')
  expect(await stateChanges('connected')).toBeUndefined()
  // An empty field proves that the value was cleared. If it had only been hidden with the form,
  // "lamp" would be back here.
  expect(await stateChanges('available')).toBe('')
})
