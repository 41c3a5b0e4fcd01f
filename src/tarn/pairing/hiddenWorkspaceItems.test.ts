/*
 * Checks how a stored selection is read and how it then filters the catalog, is counted and is
 * changed. The tests in the `describe` block share one small catalog, whose chats combine hidden
 * and visible projects and Tarnbots.
 */
import { describe, expect, test } from 'vitest'
import type { Catalog, Project, SessionSummary, Tarnbot } from '../adapter/workspaceCatalog'
import { readValue } from '../shapes/shapes'
import {
  countHidden,
  hiddenWorkspaceItemsShape,
  NOTHING_HIDDEN,
  selectedWorkspace,
  withProjectShown,
} from './hiddenWorkspaceItems'

// In the first row, the number and the second 'a' are dropped, and the absent hidden lists become
// empty. The second row lacks the two required lists, so the whole value is rejected.
test.each([
  [
    { projectIds: ['a', 1, 'b', 'a'], tarnbotIds: [] },
    { ...NOTHING_HIDDEN, projectIds: ['a', 'b'] },
  ],
  [{ hiddenProjectIds: ['a'] }, null],
  ['text', null],
])('reads %j as %j', (value, selection) => {
  expect(readValue(hiddenWorkspaceItemsShape, value, 'test')).toEqual(selection)
})

describe('a hidden project', () => {
  const chat = (id: string, projectId: string, tarnbotId?: string) => ({ id, projectId, tarnbotId })
  const catalog = {
    projects: [{ id: 'p' }, { id: 'q' }] as Project[],
    tarnbots: [{ id: 't' }, { id: 'u' }] as Tarnbot[],
    sessions: [
      chat('plain', 'p'),
      chat('shown bot', 'p', 't'),
      chat('hidden bot', 'p', 'u'),
      chat('other', 'q', 'u'),
    ] as SessionSummary[],
  } satisfies Catalog
  const names = (rows: { id: string }[]) => rows.map(({ id }) => id)

  test('hides its chats, except those of Tarnbots that are shown', () => {
    // 'shown bot' survives its hidden project because 't' is visible. 'other' stays because 'q' is
    // visible, although its Tarnbot 'u' is hidden.
    const hidden = { ...NOTHING_HIDDEN, hiddenProjectIds: ['p'], hiddenTarnbotIds: ['u'] }
    const shown = selectedWorkspace(catalog, hidden)
    expect([names(shown.projects), names(shown.tarnbots)]).toEqual([['q'], ['t']])
    expect(names(shown.sessions)).toEqual(['shown bot', 'other'])
    expect(selectedWorkspace(catalog, null)).toBe(catalog)
  })

  test('is counted only while it exists', () => {
    const hidden = {
      ...NOTHING_HIDDEN,
      hiddenProjectIds: ['p', 'deleted'],
      hiddenTarnbotIds: ['u', 'deleted'],
    }
    // Four ids are hidden, but only 'p' and 'u' are in the catalog.
    expect(countHidden(catalog, hidden)).toBe(2)
  })

  test('is listed only once', () => {
    // The id is removed before it is appended, so hiding it again adds no second entry.
    const twice = withProjectShown(withProjectShown(NOTHING_HIDDEN, 'p', false), 'p', false)
    expect(twice.hiddenProjectIds).toEqual(['p'])
    expect(withProjectShown(twice, 'p', true)).toEqual(NOTHING_HIDDEN)
  })
})
