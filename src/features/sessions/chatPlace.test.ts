/*
 * Runs chatUrlPath over one small catalog with a Tarnbot and a hub, so the address in each row
 * follows from its chat id and place.
 */
import { expect, test } from 'vitest'
import type { Catalog } from '@/tarn/adapter/records'
import { chatUrlPath } from './chatPlace'

const known = {
  tarnbots: [{ id: 'ada', chatId: 'chat of ada' }],
  hubChats: [{ id: 'coordinator', hubId: 'season', own: true }],
} as unknown as Catalog

// Both “chat of ada” and “errand” come with the project id “ada”. The first matches a Tarnbot's
// chatId, which is checked first. The second matches only the Tarnbot's folder and ends at
// “no-project”.
test.each([
  ['a Tarnbot’s own chat', 'chat of ada', {}, '/tarnbot/ada'],
  ['… also where a project is named', 'chat of ada', { projectId: 'ada' }, '/tarnbot/ada'],
  ['what a Tarnbot began', 'errand', { projectId: 'ada' }, '/project/no-project/session/errand'],
  ['a hub’s own chat', 'coordinator', { projectId: 'season' }, '/hub-chat/season'],
  ['a copy within a hub', 'copy', { projectId: 'season' }, '/hub-chat/season?threadId=copy'],
  [
    'a hub’s worker in a project',
    'worker',
    { projectId: 'lamp', hubId: 'season' },
    '/hub-chat/season?threadId=worker',
  ],
  ['a chat in a project', 'a/b', { projectId: 'lamp' }, '/project/lamp/session/a%2Fb'],
  ['one of which nobody knows more', 'chat', {}, '/project/no-project/session/chat'],
])('%s is read where it belongs', (_, chatId, place, address) => {
  expect(chatUrlPath(known, chatId, place)).toBe(address)
})
