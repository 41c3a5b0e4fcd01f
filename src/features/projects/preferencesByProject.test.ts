/*
 * Checks how pins and notification modes are changed, stored and read back, and which events and
 * badges each mode lets through. Modules are reset before each test. `startWith` then fills the
 * store and only afterwards imports the preferences, so they start from the saved text.
 */
import { beforeEach, expect, test, vi } from 'vitest'

const PINNED = 'tarn.projects.pinned.v1'
const MODES = 'tarn.projects.notifications.v1'

beforeEach(() => vi.resetModules())

async function startWith(saved: Record<string, string>) {
  const { appKeyValueStore } = await import('@/platform/store')
  for (const [key, text] of Object.entries(saved)) appKeyValueStore.set(key, text)
  return { store: appKeyValueStore, ...(await import('./preferencesByProject')) }
}

test('the last pinned project comes first, and pins and notification modes are stored', async () => {
  const prefs = await startWith({})
  expect([prefs.toggleProjectPinned('a'), prefs.toggleProjectPinned('b')]).toEqual([true, true])
  // "a" is already pinned, so this changes nothing. Moving it to the front would store "a" before
  // "b".
  prefs.setProjectPinned('a', true)
  prefs.setProjectNotificationMode('a', 'all')
  expect(prefs.store.get(PINNED)).toBe('["b","a"]')
  expect(prefs.store.get(MODES)).toBe('{"a":"all"}')
  expect([prefs.toggleProjectPinned('b'), prefs.isProjectPinned('b')]).toEqual([false, false])
})

// The first row has single bad entries, and the good ones beside them survive. The second has the
// wrong kind of container and the third isn't JSON, so both fall back to the defaults.
test.each([
  ['[1, "", "a", "b"]', '{"a":"muted","b":"loud"}', true, 'muted'],
  ['{"a": true}', '["a"]', false, 'all'],
  ['[', 'muted', false, 'all'],
])('with pins %s and modes %s, invalid entries are ignored', async (pinned, modes, isPinned, mode) => {
  const prefs = await startWith({ [PINNED]: pinned, [MODES]: modes })
  expect([prefs.isProjectPinned('a'), prefs.getProjectNotificationMode('a')]).toEqual([isPinned, mode])
  expect([prefs.isProjectPinned(''), prefs.getProjectNotificationMode('b')]).toEqual([false, 'all'])
  // Ordinary objects inherit `constructor`, so a lookup without an own-property check would find a
  // function here.
  expect(prefs.getProjectNotificationMode('constructor')).toBe('all')
})

test.each([
  ['all', [true, true], [true, true]],
  ['needs-you', [true, false], [true, false]],
  ['muted', [false, false], [false, false]],
] as const)(
  'mode "%s" notifies about waiting and finished chats: %j, and shows their badges: %j',
  async (mode, notifies, badges) => {
    const prefs = await startWith({})
    expect(
      (['waiting', 'finished'] as const).map(event => prefs.shouldNotifyForProjectMode(mode, event)),
    ).toEqual(notifies)
    expect([
      prefs.shouldShowProjectUnreadBadge(mode, true, false),
      prefs.shouldShowProjectUnreadBadge(mode, false, true),
    ]).toEqual(badges)
  },
)
