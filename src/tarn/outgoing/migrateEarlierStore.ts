// Versions before this one kept the user's words in the store of everything else, messages as whole lists.
import { applyNewChatSettingsChange, newChatSettingsShape } from '../models/newChatSettings'
import { anything, readJson } from '../shapes/shapes'
import type { KeyValueStore } from '../storageInterfaces'
import { isRecord } from '../tools/payloadValues'
import { finishInterruptedTransaction, type TransactionalStore } from './transactionalStore'

const MESSAGE_LIST_KEYS = new Set(['tarn.mobile.outbox', 'tarn.mobile.queue'])
const START_CHOICE_PREFIX = 'tarn.mobile.start.'
const OTHER_KEYS = /^tarn\.mobile\.(draft\.|app-draft\.|uploadOrphans$)/

/** All of it can be read from `store` as soon as this was called. */
export async function migrateEarlierStore(
  earlierStore: KeyValueStore,
  store: TransactionalStore,
): Promise<void> {
  finishInterruptedTransaction(earlierStore)
  const keys = earlierStore.keys().filter(key => MESSAGE_LIST_KEYS.has(key) || OTHER_KEYS.test(key))
  if (keys.length === 0) return
  const setIfMissing = (key: string, text: string) => {
    // An earlier attempt may have come as far as this, and the user have written on.
    if (store.get(key) === null) store.set(key, text)
  }
  store.transaction(() => {
    for (const key of keys) {
      const text = earlierStore.get(key) ?? ''
      if (!MESSAGE_LIST_KEYS.has(key)) setIfMissing(key, text)
      else
        for (const [place, row] of parseRows(text))
          setIfMissing(`${key}.${row.id}`, JSON.stringify({ ...row, place }))
    }
  })
  if (await store.whenSaved()) for (const key of keys) earlierStore.remove(key)
}

/** They kept beside a new chat's message what was chosen for it since. */
export function migrateNewChatSettings(
  store: TransactionalStore,
  keys: Iterable<string> = store.keys(),
): void {
  for (const key of keys) {
    const laterChoice =
      key.startsWith(START_CHOICE_PREFIX) && readJson(newChatSettingsShape, store.get(key), 'a new chat')
    if (!laterChoice) continue
    const messageKey = key.replace(START_CHOICE_PREFIX, 'tarn.mobile.outbox.')
    const message = readJson(anything, store.get(messageKey), 'a new chat')
    store.transaction(() => {
      if (isRecord(message) && isRecord(message.start)) {
        const choice = applyNewChatSettingsChange(
          message.start.choice ?? {},
          laterChoice,
          Number(message.createdAt),
        )
        store.set(messageKey, JSON.stringify({ ...message, start: { ...message.start, choice } }))
      }
      store.remove(key)
    })
  }
}

function parseRows(text: string): [number, Record<string, unknown>][] {
  try {
    const rows: unknown = JSON.parse(text)
    return Array.isArray(rows) ? [...rows.filter(isRecord).entries()] : []
  } catch {
    return []
  }
}
