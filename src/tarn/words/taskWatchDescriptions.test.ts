/*
 * Fixes the exact English and Chinese texts for watch sources, for conditions and for the summary
 * of a watch. The English calls leave out the language, which also checks that English is the
 * default.
 */
import type { AutomationPredicate, WatchSource } from '@tarn/shared/automations/task'
import { expect, test } from 'vitest'
import {
  formatPredicateHuman,
  formatWatchSourceHuman,
  summarizeAutomationWatchHuman,
} from './taskWatchDescriptions'

// A trailing slash doesn't hide the folder's name, and the root keeps its path. A web address is
// reduced to its host without the port, or shown unchanged if it can't be parsed. A blank
// description counts as none.
test.each<[WatchSource, string, string]>([
  [{ type: 'folder', path: '/data/reports/' }, 'Folder "reports"', '文件夹「reports」'],
  [{ type: 'folder', path: '/' }, 'Folder "/"', '文件夹「/」'],
  [{ type: 'web', url: 'https://shop.example:8080/a' }, 'Web shop.example', '网页 shop.example'],
  [{ type: 'web', url: 'not a page' }, 'Web not a page', '网页 not a page'],
  [
    { type: 'github', repository: 'acme/webapp', pullRequest: 7 },
    'GitHub acme/webapp #7',
    '代码库 acme/webapp #7',
  ],
  [
    { type: 'mcp-tool', connectorId: 'mail', tool: 'list_new-items', description: ' ' },
    'mail · list new items',
    'mail · list new items',
  ],
])('the source %o is called %s', (source, en, zh) => {
  expect([formatWatchSourceHuman(source), formatWatchSourceHuman(source, 'zh')]).toEqual([en, zh])
})

// Only the last part of a field's path is shown. English capitalizes its first letter, Chinese
// leaves it alone.
test.each<[AutomationPredicate, string, string]>([
  [{ field: 'payload.unread_count', op: 'gt', value: 3 }, 'Unread count above 3', 'unread count大于 3'],
  [{ field: 'unreadCount', op: 'exists' }, 'Has Unread Count', '包含unread Count'],
  [{ field: 'msg.from', op: 'eq', value: 'Ada' }, 'Sender is Ada', '发件人为「Ada」'],
  [{ field: 'status', op: 'in', value: [true, null, 5] }, 'Status in Yes, empty, 5', '状态属于：是、空、5'],
])('describes the condition %o as %s', (predicate, en, zh) => {
  expect([formatPredicateHuman(predicate), formatPredicateHuman(predicate, 'zh')]).toEqual([en, zh])
})

test('a summary mentions only the smart filter if there are both kinds of filters', () => {
  const sources: WatchSource[] = [{ type: 'tarn', event: 'thread-turn-finished' }]
  // Both kinds are present, and classify wins over the non-empty filter list.
  const eventFilter = { filter: [{ field: 'a', op: 'exists' } as const], classify: { fire: 'x' } }
  expect(summarizeAutomationWatchHuman({ sources, eventFilter })).toBe(
    'Watches Tarn conversation · Smart filter',
  )
})
