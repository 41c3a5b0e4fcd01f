// @vitest-environment happy-dom
import { act, type ReactElement, type ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import type { AppItem, AppSource } from '@/tarn/apps/appsListingTypes'
import { ManualClock } from '@/tarn/testing/manualClock'
import { AppListCache } from '../appListCache'
import { AppsStore } from '../appsStore'
import { AppsContext } from '../useApps'
import { ManageAppsSheet } from './ManageAppsSheet'

/**
 * Mounts the manage sheet on a real `AppsStore` whose command is faked, toggles a skill's switch,
 * then pulls to refresh. The mocked refresh control logs the `refreshing` values it is rendered
 * with in `shown` and keeps the latest `onRefresh` in `pull`, so the test can pull without a
 * gesture. `vi.hoisted` is needed because `vi.mock` factories are moved above ordinary
 * declarations.
 */
const refreshIndicator = vi.hoisted(() => ({ shown: [] as boolean[], pull: () => {} }))
vi.mock('@/platform/refreshControl', () => ({
  RefreshControl(props: { refreshing: boolean; onRefresh: () => void; children?: ReactNode }) {
    refreshIndicator.shown.push(props.refreshing)
    refreshIndicator.pull = props.onRefresh
    return props.children as ReactElement
  },
}))
vi.mock('@/ui/sheets/BottomSheet', () => ({
  BottomSheet: ({ children }: { children: ReactNode }) => children,
}))
vi.mock('expo-router', () => ({ router: {} }))
vi.mock('expo-router/react-navigation', () => ({ HeaderHeightContext: {} }))
vi.mock('@/platform/gradient', () => ({}))
vi.mock('../useAppsNavigationActions', () => ({ useAppsNavigationActions: () => ({}) }))

const skill: AppItem = {
  id: 'skill:/maps',
  kind: 'skill',
  name: 'Maps',
  description: '',
  category: 'skills',
  featured: false,
  icon: {},
  state: 'connected',
  signIn: 'none',
  ref: { kind: 'skill', provider: 'codex', name: 'maps', path: '/maps' },
  links: [],
}

test('the refresh indicator appears only after a pull, because on iPhones it moves the switches', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  // The skill is returned for the 'skills' source alone, so it isn't repeated for other sources. A
  // command without a source, such as one that sets a switch, gets an empty list.
  const command = vi.fn(async (_: string, { source }: { source?: AppSource }) => ({
    items: source === 'skills' ? [skill] : [],
    notices: [],
  }))
  const app = { state: () => 'active', onChange: () => () => {} }
  const phone = { command: command as never, clock: new ManualClock(), app, open: async () => {} }
  const store = new AppsStore(phone, new AppListCache())
  const host = document.createElement('div')
  const root = createRoot(host)
  // The async `act` lets the first load settle, so that the switch exists before the click.
  await act(async () => {
    store.start()
    root.render(
      <AppsContext value={store}>
        <ManageAppsSheet open onClose={() => {}} />
      </AppsContext>,
    )
  })
  await act(async () => host.querySelector<HTMLElement>('[role=switch]')?.click())
  expect(command).toHaveBeenCalledWith('apps.setEnabled', expect.objectContaining({ enabled: false }))
  // Must stay before the pull: `shown` is never cleared, so this checks the whole history,
  // covering the first load and the toggle.
  expect(refreshIndicator.shown).not.toContain(true)
  await act(async () => refreshIndicator.pull())
  expect(refreshIndicator.shown).toContain(true)
  expect(refreshIndicator.shown.at(-1)).toBe(false)
  await act(async () => root.unmount())
})
