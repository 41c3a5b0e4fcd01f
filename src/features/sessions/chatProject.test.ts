/*
 * Feeds chat ids and origins to chatUrlPath and compares the resulting page paths, with the same
 * Tarnbot and hub for all rows.
 */
import { expect, test } from 'vitest'
import type { Catalog } from '@/tarn/adapter/workspaceCatalog'
import { chatUrlPath } from './chatProject'

const catalog = {
  tarnbots: [{ id: 'ada', chatId: 'chat of ada' }],
  hubChats: [{ id: 'coordinator', hubId: 'season', own: true }],
} as unknown as Catalog

// The “worker” row reaches the hub through its hubId although its project is “lamp”. The “copy”
// row has no hubId, but its project id “season” is that of a hub. The slash in “a/b” must become
// %2F to stay within one path segment.
test.each([
  ['a Tarnbot’s own chat', 'chat of ada', {}, '/tarnbot/ada'],
  ['a Tarnbot’s own chat with a project id', 'chat of ada', { projectId: 'ada' }, '/tarnbot/ada'],
  ['a chat started by a Tarnbot', 'errand', { projectId: 'ada' }, '/project/no-project/session/errand'],
  ['a hub’s own chat', 'coordinator', { projectId: 'season' }, '/hub-chat/season'],
  ['a copied chat of a hub', 'copy', { projectId: 'season' }, '/hub-chat/season?threadId=copy'],
  [
    'a hub’s worker in a project',
    'worker',
    { projectId: 'lamp', hubId: 'season' },
    '/hub-chat/season?threadId=worker',
  ],
  ['a chat in a project', 'a/b', { projectId: 'lamp' }, '/project/lamp/session/a%2Fb'],
  ['a chat without a known project', 'chat', {}, '/project/no-project/session/chat'],
])('%s opens on the right page', (_, chatId, origin, address) => {
  expect(chatUrlPath(catalog, chatId, origin)).toBe(address)
})
