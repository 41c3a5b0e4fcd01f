/*
 * Checks that names of agents and access levels survive the way between desktop and phone, that
 * unknown modes are sent as the strictest one, and that project colors stay fixed.
 */
import { expect, test } from 'vitest'
import { harnessOf, projectColor, providerOf, runtimeModeOf, tarnRuntimeMode } from './agentProviders'

test('converts the names of agents between the desktop and the phone', () => {
  expect(harnessOf('claudeAgent')).toBe('claude')
  expect(providerOf('claude')).toBe('claudeAgent')
  expect(providerOf('claudeAgent')).toBe('claudeAgent')
  // An unknown name comes back unchanged. This one would find an inherited member if the lookup
  // used a plain object instead of a `Map`.
  expect([harnessOf('constructor'), providerOf('constructor')]).toEqual(['constructor', 'constructor'])
})

test("the access levels stay the same when they are converted to the desktop's names and back", () => {
  for (const mode of ['supervised', 'auto', 'full-access']) {
    expect(runtimeModeOf(tarnRuntimeMode(mode))).toBe(mode)
  }
  // @ts-expect-error: the phone's own word, which would become full access
  runtimeModeOf('supervised')
})

test.each<[string | undefined, string]>([
  ['approval-required', 'approval-required'],
  ['auto-accept-edits', 'approval-required'],
  ['anything', 'approval-required'],
  [undefined, 'approval-required'],
])('the mode %s is sent as the most restrictive one', (mode, expected) => {
  expect(tarnRuntimeMode(mode)).toBe(expected)
})

test('a project always has the same color', () => {
  // The empty id hashes to 0, the first color. "abc" hashes to 96354, and 96354 % 7 = 6 picks the
  // last.
  expect(['', 'abc', 'project-1'].map(projectColor)).toEqual(['#FF5E4B', '#E5487E', '#9B6BF2'])
})
