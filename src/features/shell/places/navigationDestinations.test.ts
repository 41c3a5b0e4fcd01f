/*
 * Checks how paths are classified and how texts are filled in. One table runs each path through
 * the tab, frame and modal checks together, so that their answers can't drift apart unnoticed; the
 * other tests cover scene keys and placeholders.
 */
import { expect, test } from 'vitest'
import { isModalRoute, sceneKeyFor } from '../frame/routePresentation'
import { shellT } from './appShellTexts'
import { activeTabForPath, isPersistentTabRoute } from './navigationDestinations'

// Near misses matter most here: `/projects/` loses its slash and matches, while `/projectsx` fails
// the exact comparison and `/project` lacks the slash that the chat prefix ends with.
test.each([
  ['', 'home', true, false],
  ['/', 'home', true, false],
  ['/project/p1/session/s1', 'home', true, false],
  ['/project', undefined, false, false],
  ['/tarnbot-room/r1', 'tarnbots', true, false],
  ['/hub-chat/h1', 'hubs', true, false],
  ['/projects/', 'projects', true, false],
  ['/projects/p1', undefined, false, true],
  ['/projectsx', undefined, false, false],
  ['/settings/appearance', undefined, false, true],
  ['/hubs/h1', undefined, false, false],
  ['/file', undefined, false, true],
  ['/remote-screen', undefined, false, true],
] as const)(
  '%s highlights the tab %s, is shown in the frame: %s, covers the frame: %s',
  (path, tab, persistent, modal) => {
    expect([activeTabForPath(path), isPersistentTabRoute(path), isModalRoute(path)]).toEqual([
      tab,
      persistent,
      modal,
    ])
  },
)

test('all chats share one scene; other paths are distinguished by their chat', () => {
  expect(sceneKeyFor('/project/p1/session/s1', 's1')).toBe(sceneKeyFor('/project/p2/session/s9'))
  expect(sceneKeyFor('/project/p1/session/s1/extra')).toBe('/project/p1/session/s1/extra')
  // Outside chats, the session becomes part of the key, so the same path gets another scene for
  // another chat.
  expect(sceneKeyFor('/file', 's1')).toBe('/file?session=s1')
})

test('placeholders without a value stay unchanged', () => {
  expect(shellT('quickJump.openPlace', { label: 'Space' })).toBe('Open Space')
  // `toString` is passed, but `label` isn't, so the braces remain.
  expect(shellT('quickJump.openPlace', { toString: 'x' })).toBe('Open {label}')
})
