// Moves the user's texts out of the store of earlier app versions. Those versions kept them together with all other
// data, and stored messages as complete lists.
import { applyNewChatSettingsChange, newChatSettingsShape } from '../models/newChatSettings'
import { anything, readJson } from '../shapes/shapes'
import type { KeyValueStore } from '../storageInterfaces'
import { isRecord } from '../tools/payloadValues'
import { finishInterruptedTransaction, type TransactionalStore } from './transactionalStore'

const MESSAGE_LIST_KEYS = new Set(['tarn.mobile.outbox', 'tarn.mobile.queue'])
const START_CHOICE_PREFIX = 'tarn.mobile.start.'
const OTHER_KEYS = /^tarn\.mobile\.(draft\.|app-draft\.|uploadOrphans$)/

/**
 * Moves all texts to `store`. They can be read there as soon as this function has been called, even before its promise
 * resolves.
 */
export async function migrateEarlierStore(
  earlierStore: KeyValueStore,
  store: TransactionalStore,
): Promise<void> {
  finishInterruptedTransaction(earlierStore)
  const keys = earlierStore.keys().filter(key => MESSAGE_LIST_KEYS.has(key) || OTHER_KEYS.test(key))
  if (keys.length === 0) return
  const setIfMissing = (key: string, text: string) => {
    // An earlier attempt may already have copied this text, and the user may have edited it since.
    if (store.get(key) === null) store.set(key, text)
  }
  store.transaction(() => {
    for (const key of keys) {
      const text = earlierStore.get(key) ?? ''
      if (!MESSAGE_LIST_KEYS.has(key)) setIfMissing(key, text)
      else
        for (const [index, row] of parseRows(text))
          setIfMissing(`${key}.${row.id}`, JSON.stringify({ ...row, place: index }))
    }
  })
  if (await store.whenSaved()) for (const key of keys) earlierStore.remove(key)
}

/**
 * Merges later changes to the settings of a new chat into the chat's first message. Earlier versions of the app stored
 * these changes in a separate record.
 */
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
