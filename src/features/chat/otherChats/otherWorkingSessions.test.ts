/*
 * Checks filtering and sorting together on one mixed list, so that a change to either shows up as
 * a different list of ids.
 */
import { expect, test } from 'vitest'
import type { SessionSummary } from '@/tarn/adapter/workspaceCatalog'
import { otherWorkingSessions } from './otherWorkingSessions'

/**
 * The cast lets a chat leave out fields that this test doesn't set.
 */
const chat = (id: string, updatedAt: number, fields: Partial<SessionSummary>) =>
  ({ id, projectId: 'p', updatedAt, busy: false, ...fields }) as SessionSummary

test('lists waiting chats first, without the chat on screen and those in muted projects', () => {
  // "asks" has the oldest time, so it can only come first if waiting counts more than recency.
  const sessions = [
    chat('busy', 9, { busy: true }),
    chat('idle', 8, {}),
    chat('busier', 10, { busy: true }),
    chat('here', 7, { busy: true }),
    chat('muted', 6, { waiting: 'approval', projectId: 'quiet' }),
    chat('asks', 1, { waiting: 'question' }),
    chat('worker of a muted hub', 5, { busy: true, hubId: 'season' }),
    chat('worker of a hub in a muted project', 4, { busy: true, projectId: 'quiet', hubId: 'harvest' }),
    chat('worker of a hub', 3, { busy: true, hubId: 'harvest' }),
  ]
  const ids = otherWorkingSessions(sessions, 'here', new Set(['quiet', 'season'])).map(({ id }) => id)
  expect(ids).toEqual(['asks', 'busier', 'busy', 'worker of a hub'])
})
