/*
 * Checks the rules behind the transcript menus without rendering a menu. Small turns go through
 * the functions that pick the message for a retry or a fork, and through `removeDeletedMessages`,
 * which takes hidden messages out of the list. The storage of hidden ids is tested by loading its
 * module afresh with a chosen stored value, because it keeps state between calls. The last table
 * maps suggested plugins to the target from which they are installed.
 */
import { expect, test, vi } from 'vitest'
import type { PluginSuggestion, TurnItem } from '@/tarn/conversation/conversationTypes'
import { removeDeletedMessages } from '../list/removeDeletedMessages'
import { forkBoundaryMessageId, retryTarget } from './messageToRetryOrFork'
import { resolveMobileSuggestionTarget } from './suggestionInstallTarget'

const userMessage = (id: string, text = 'Hi'): TurnItem => ({ type: 'user', id, text, at: 0 })
/**
 * The text equals the id, so an expected `copyText` such as 'b' shows directly which replies were
 * left.
 */
const replyItem = (id: string): TurnItem => ({ type: 'text', id, text: id, fileScope: {} })
const noticeItem: TurnItem = { type: 'notice', id: 'notice', text: '' }

test('only the last message of a turn can be sent again, and only if the computer has it', () => {
  expect(retryTarget({ items: [userMessage('a'), userMessage('b'), replyItem('r')] })).toEqual({
    messageId: 'b',
    text: 'Hi',
  })
  // Two ids that the computer doesn't know yet, and a message of nothing but white space. The
  // result is null each time: the function doesn't fall back to the earlier message 'a', which
  // could be sent.
  for (const last of [userMessage('pending:1'), userMessage('outbox:1'), userMessage('b', ' \n')]) {
    expect(retryTarget({ items: [userMessage('a'), last] })).toBeNull()
  }
})

// Searching from the end, the pending message and the notice are passed over, so the boundary is
// the reply 'r'. With only an outbox message and a notice, nothing is left to fork at.
test('a fork includes a turn up to the last message that the computer has', () => {
  expect(
    forkBoundaryMessageId({
      items: [userMessage('a'), replyItem('r'), noticeItem, userMessage('pending:1')],
    }),
  ).toBe('r')
  expect(forkBoundaryMessageId({ items: [userMessage('outbox:1'), noticeItem] })).toBeUndefined()
})

/**
 * Has to match the key that the module uses. Otherwise the stored values below would never reach
 * it.
 */
const KEY = 'tarn:deleted-messages:v1'

/** Loads the module as if the app had started with this stored value. */
async function loadWithStored(stored: string | null) {
  // Must precede both imports. The store and the module are then created anew and share one store,
  // which already holds the value when the module is loaded.
  vi.resetModules()
  const { appKeyValueStore } = await import('@/platform/store')
  if (stored !== null) appKeyValueStore.set(KEY, stored)
  // `stored` is a function, so each check reads the store at that moment and not as it was after
  // loading.
  return { ...(await import('./messagesDeletedOnThisPhone')), stored: () => appKeyValueStore.get(KEY) }
}

test('hidden messages stay hidden after a restart, and nothing stays stored when the last thread is cleared', async () => {
  const first = await loadWithStored(null)
  first.deleteLocalMessage('chat', 'b')
  first.deleteLocalMessage('chat', 'a')
  // Neither the repeated 'b' nor the empty thread id on the next line may leave a trace. The
  // stored list keeps the order of hiding: b, then a.
  first.deleteLocalMessage('chat', 'b')
  first.deleteLocalMessage('', 'a')
  expect(first.stored()).toBe('{"chat":["b","a"]}')
  const next = await loadWithStored(first.stored())
  const ids = next.getDeletedMessageIds('chat')
  expect([...ids]).toEqual(['b', 'a'])
  next.deleteLocalMessage('other', 'x')
  // `toBe` checks identity: hiding something in another chat must not replace this chat's set,
  // since a transcript compares sets to notice changes.
  expect(next.getDeletedMessageIds('chat')).toBe(ids)
  next.clearThreadDeletedMessages('other')
  // Clearing 'other' still left 'chat' in the store. Only now is the map empty, and the key itself
  // has to go instead of staying as '{}'.
  next.clearThreadDeletedMessages('chat')
  expect(next.stored()).toBeNull()
})

test('hiding a message or the last visible reply also hides its files', () => {
  // Files carry the id of their message plus ':files'. `own` marks those that the user sent.
  const files = (id: string, own?: true): TurnItem => ({ type: 'files', id: `${id}:files`, files: [], own })
  const items = [files('m', true), userMessage('m'), replyItem('first'), replyItem('r'), files('r')]
  const turn = { id: 't', items, copyText: '' }
  const visibleIds = (...hidden: string[]) =>
    removeDeletedMessages([turn], new Set(hidden)).flatMap(({ items }) => items.map(({ id }) => id))
  expect(visibleIds('m')).toEqual(['first', 'r', 'r:files'])
  // 'r:files' survives because the reply 'first' is still visible. Only when both replies are
  // hidden, as in the next check, do the agent's files go, while the user's own stay with 'm'.
  expect(visibleIds('r')).toEqual(['m:files', 'm', 'first', 'r:files'])
  expect(visibleIds('first', 'r')).toEqual(['m:files', 'm'])
})

test('if the first turn of a day is hidden, the next one shows the date', () => {
  const turn = (id: string, stampAt?: number) => ({ id, items: [userMessage(id)], copyText: '', stampAt })
  const turns = [turn('a', 1), turn('b', 2), turn('c'), turn('d'), turn('e', 3)]
  // Both stamped turns at the start are hidden. The next visible turn, 'c', takes over the stamp
  // of the nearest one, 2 and not 1. 'd' gets none, and 'e' keeps its own 3.
  const hidden = new Set(['a', 'b'])
  const visibleTurns = removeDeletedMessages(turns, hidden)
  expect(visibleTurns.map(({ id, stampAt }) => [id, stampAt])).toEqual([
    ['c', 2],
    ['d', undefined],
    ['e', 3],
  ])
  // The same turns and the same set must give the same object again, even for a turn whose stamp
  // was changed.
  expect(removeDeletedMessages(turns, hidden)[0]).toBe(visibleTurns[0])
})

test('only the visible part of a reply is copied, and a hidden reply has no footer', () => {
  const turn = {
    id: 't',
    items: [userMessage('m'), replyItem('a'), replyItem('b')],
    copyText: 'at work\n\na\n\nb',
    footer: true,
  }
  // Hiding the user's message takes nothing from the reply, so `copyText` stays as it was,
  // including 'at work', which stands in none of the items.
  expect(removeDeletedMessages([turn], new Set(['m']))[0]).toMatchObject({
    copyText: turn.copyText,
    footer: true,
  })
  // Now a part of the reply is missing, and the text is rebuilt from the visible items. That
  // leaves 'b', without 'a' and without 'at work'.
  const [half] = removeDeletedMessages([turn], new Set(['a']))
  expect(half).toMatchObject({ copyText: 'b', footer: true })
  const [none] = removeDeletedMessages([turn], new Set(['a', 'b']))
  expect(none).toMatchObject({ copyText: '', footer: false })
})

test("a hidden text stays hidden when it becomes part of the agent's work", () => {
  const entries = ['a', 'c'].map(id => ({ type: 'prose' as const, id, text: id }))
  // The cast allows a header with only the fields that matter here. `live: false` is one of them:
  // finished work without entries can be removed.
  const work = { type: 'header', id: 'h', live: false, entries } as unknown as TurnItem
  const turn = {
    id: 't',
    items: [userMessage('m'), work, replyItem('b')],
    copyText: 'a\n\nc\n\nb',
    footer: true,
  }
  // 'a' is no longer an item of its own but an entry of the header, and its id still hides it. The
  // copied text joins the remaining entry 'c' with the reply 'b'.
  const [shortened] = removeDeletedMessages([turn], new Set(['a']))
  expect(shortened).toMatchObject({
    copyText: 'c\n\nb',
    footer: true,
    items: [{}, { entries: [{ id: 'c' }] }, {}],
  })
  // With both entries hidden, the header has nothing to show and disappears as a whole.
  const [alone] = removeDeletedMessages([turn], new Set(['a', 'c']))
  expect(alone?.items.map(({ id }) => id)).toEqual(['m', 'b'])
})

// The first three values aren't usable at all and must count as nothing hidden. In the last one,
// only the bad parts are dropped: 'chat' keeps 'a' but loses the empty id and the number.
test.each(['not json', 'null', '[1]', '{"":["a"],"empty":[],"chat":["a","",7]}'])(
  "invalid stored data doesn't hide any other messages: %s",
  async stored => {
    const { getDeletedMessageIds } = await loadWithStored(stored)
    expect([...getDeletedMessageIds('chat')]).toEqual(stored.includes('chat') ? ['a'] : [])
    expect(getDeletedMessageIds('').size + getDeletedMessageIds('empty').size).toBe(0)
  },
)

const app = { kind: 'app', slug: 'gmail', connectionId: null }
test.each<[Partial<PluginSuggestion>, object]>([
  [{ sourceKind: 'tarn-app', pluginId: 'gmail@tarn-apps', signIn: 'managed' }, { ref: app }],
  [{ sourceKind: 'tarn-app', toolkitSlug: 'gmail', signIn: 'credentials' }, { routeId: 'app:gmail' }],
  [{ sourceKind: 'mcp-connector' }, { ref: { kind: 'connector', presetId: null, connectorId: null } }],
  [{ sourceKind: 'tarn-service-plugin', connectorPresetId: 'slack' }, { routeId: 'connector:slack' }],
  [
    { sourceKind: 'tarn-service-plugin', pluginId: 'douyin@tarn-connector-apps' },
    { routeId: 'service:douyin' },
  ],
  [{ sourceKind: 'tarn-service-plugin', servicePluginId: 'x' }, { ref: { kind: 'service', pluginId: 'x' } }],
  [
    { sourceKind: 'tarn-bundled', pluginId: 'tarn-developer@tarn-bundled' },
    { ref: { kind: 'official', pluginId: 'tarn-developer@tarn-bundled' } },
  ],
  [
    { sourceKind: 'tarn-catalog', pluginId: 'notes@shop@2' },
    {
      ref: {
        kind: 'plugin',
        provider: 'codex',
        pluginId: 'notes@shop@2',
        pluginName: 'notes',
        marketplacePath: null,
        marketplaceName: 'tarn-catalog',
      },
    },
  ],
])('a suggested plugin is installed from the right source: %j', (suggestion, target) => {
  // 'p' is only a default, as the spread replaces it in rows with their own `pluginId`. It appears
  // in no expected target, so a row without that field has to be resolved from its other fields.
  expect(resolveMobileSuggestionTarget({ pluginId: 'p', ...suggestion } as PluginSuggestion)).toEqual(target)
})
