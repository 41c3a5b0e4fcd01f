// Versions before this one kept the user's words in the store of everything else, messages as whole lists.
import { rechosen, startChoice } from '../models/startChoice'
import { anything, readJson } from '../shapes/shapes'
import type { KeyValueStore } from '../stores'
import { isRecord } from '../tools/payload'
import { finishJournal, type WholeStore } from './wholeStore'

const LISTS = new Set(['tarn.mobile.outbox', 'tarn.mobile.queue'])
const CHOSEN_SINCE = 'tarn.mobile.start.'
const OTHERS = /^tarn\.mobile\.(draft\.|app-draft\.|uploadOrphans$)/

/** All of it can be read from `store` as soon as this was called. */
export async function carryOver(old: KeyValueStore, store: WholeStore): Promise<void> {
  finishJournal(old)
  const keys = old.keys().filter(key => LISTS.has(key) || OTHERS.test(key))
  if (keys.length === 0) return
  const put = (key: string, text: string) => {
    // An earlier attempt may have come as far as this, and the user have written on.
    if (store.get(key) === null) store.set(key, text)
  }
  store.together(() => {
    for (const key of keys) {
      const text = old.get(key) ?? ''
      if (!LISTS.has(key)) put(key, text)
      else for (const [place, row] of rowsOf(text)) put(`${key}.${row.id}`, JSON.stringify({ ...row, place }))
    }
  })
  if (await store.isKept()) for (const key of keys) old.remove(key)
}

/** They kept beside a new chat's message what was chosen for it since. */
export function joinChoices(store: WholeStore, keys: Iterable<string> = store.keys()): void {
  for (const key of keys) {
    const since = key.startsWith(CHOSEN_SINCE) && readJson(startChoice, store.get(key), 'a new chat')
    if (!since) continue
    const place = key.replace(CHOSEN_SINCE, 'tarn.mobile.outbox.')
    const message = readJson(anything, store.get(place), 'a new chat')
    store.together(() => {
      if (isRecord(message) && isRecord(message.start)) {
        const choice = rechosen(message.start.choice ?? {}, since, Number(message.createdAt))
        store.set(place, JSON.stringify({ ...message, start: { ...message.start, choice } }))
      }
      store.remove(key)
    })
  }
}

function rowsOf(text: string): [number, Record<string, unknown>][] {
  try {
    const rows: unknown = JSON.parse(text)
    return Array.isArray(rows) ? [...rows.filter(isRecord).entries()] : []
  } catch {
    return []
  }
}
