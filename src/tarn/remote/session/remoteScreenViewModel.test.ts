/*
 * Checks which site the picker shows for a browser tab's address, and which address changes count
 * as another page for typed text.
 */
import { expect, test } from 'vitest'
import {
  createRemoteScreenViewModel,
  hasTypingTargetChanged,
  INITIAL_REMOTE_SESSION_STATE,
} from './remoteScreenViewModel'

/**
 * The selected tab ID stays null, so the lookup falls back to this only tab.
 */
const page = (url: string, more: object = {}) => ({
  ...INITIAL_REMOTE_SESSION_STATE,
  mode: 'browser' as const,
  tabs: [{ tabId: 'a', title: '', url, loading: false, ...more }],
})

test.each([
  ['https://a.example/login', 'a.example'],
  ['data:text/html,https://bank.example', 'data:'],
  ['about:blank', 'about:blank'],
  ['', 'about:blank'],
])('the page %s belongs to the site %s', (url, site) =>
  expect(createRemoteScreenViewModel(page(url)).pickerSite).toBe(site),
)

// Query and fragment are cut off before comparing, so ?q=f and ?q=fe match, while ?step=2 counts
// as another page because that tab is loading.
test.each([
  ['https://a.example/?q=f', page('https://a.example/?q=fe'), false],
  ['https://a.example/', page('https://a.example/#fe'), false],
  ['https://a.example/?step=1', page('https://a.example/?step=2', { loading: true }), true],
  ['https://a.example/', page('https://a.example/login'), true],
  ['https://a.example/', page('https://a.example.evil.example/'), true],
  ['https://a.example/', page('https://a.example/', { tabId: 'b' }), true],
])('detects whether typed text would still reach the page %s', (url, now, isAnother) =>
  expect(hasTypingTargetChanged(page(url), now)).toBe(isAnother),
)
