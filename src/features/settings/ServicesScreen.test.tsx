// @vitest-environment happy-dom
import { act, type PropsWithChildren } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { connection, renderRows, unmount } from '@/features/transcript/testing/renderRows'
import type { ProviderStatus } from '@/tarn/live/projectAndThreadRecords'
import { ServicesScreen } from './ServicesScreen'

// Renders the services screen against a fake computer, turns Claude off and checks that the rows
// keep their order. The router and the settings page are replaced by stubs, because the screen
// runs here without navigation around it.
vi.mock('expo-router', () => ({
  router: {},
  usePathname: () => '/',
  useIsFocused: () => true,
  useFocusEffect() {},
}))
vi.mock('@/ui/settings/SettingsPage', () => ({ SettingsPage: ({ children }: PropsWithChildren) => children }))
afterEach(unmount)

const ready = { enabled: true, readiness: { state: 'ready' } }
const codex: ProviderStatus = { provider: 'codex', instanceId: 'codex', ...ready }
const claude: ProviderStatus = { provider: 'claudeAgent', instanceId: 'claude_work', ...ready }

test('an agent keeps its place in the list when it is turned off, even if another of its accounts is then listed', async () => {
  // The computer lists an agent by its first usable account, or else by its default account.
  const claudeOff = { provider: 'claudeAgent', instanceId: 'claudeAgent', enabled: false }
  // The first query lists Claude by claude_work. Any other command, here the one that the switch
  // sends, answers with the disabled claudeAgent account. The instance id changes while the
  // provider stays the same.
  vi.spyOn(connection, 'command').mockImplementation(async name => ({
    providers: [codex, name === 'account.providers' ? claude : claudeOff],
  }))
  await renderRows(<ServicesScreen />)
  const labels = () =>
    [...document.querySelectorAll('[role=switch]')].map(each => each.getAttribute('aria-label'))
  const before = labels()
  expect(before).toEqual(['Codex, on', 'Claude, on'])
  await act(async () => document.querySelector<HTMLElement>('[aria-label="Claude, on"]')!.click())
  // Proves that the answer has been drawn, so that the comparison of the order below does not pass
  // on the old rows.
  expect(document.body.textContent).toContain('Disabled')
  expect(labels()).toEqual(before)
})
