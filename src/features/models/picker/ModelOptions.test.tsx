// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { ModelOptions } from './ModelOptions'

/**
 * Replaces the page's collaborators with mocks and checks the props that reach `SettingsPage`. The
 * object is hoisted because Vitest moves `vi.mock` calls above the imports, and a factory uses it.
 */
const page = vi.hoisted(() => ({ refreshing: false, onRefresh: () => {} }))
vi.mock('@/ui/settings/SettingsPage', () => ({
  SettingsPage: (props: typeof page) => {
    Object.assign(page, props)
    return null
  },
}))
// One account is enough for the page to pass on its refresh props.
vi.mock('./useModelPicker', () => ({ useModelPicker: () => ({ options: [], providerAccounts: [{}] }) }))
vi.mock('../accounts/AccountPicker', () => ({}))
vi.mock('../panels/ModelSettingCard', () => ({}))
// The usage is already refreshing, and `refresh` never settles, so the indicator stays on once the
// user has pulled.
vi.mock('../accounts/useAccountUsage', () => ({
  useModelPickerAccountUsage: () => ({ refreshing: true, refresh: () => new Promise(() => {}) }),
}))

test("only a refresh by the user shows the refresh indicator, so that rows don't move while the user taps them", async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const root = createRoot(document.createElement('div'))
  await act(async () => root.render(<ModelOptions />))
  expect(page.refreshing).toBe(false)
  await act(async () => page.onRefresh())
  expect(page.refreshing).toBe(true)
  await act(async () => root.unmount())
})
