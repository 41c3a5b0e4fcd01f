/*
 * Checks that `TransactionalStore` keeps a transaction whole when writes stop partway, and that it
 * catches up on a deletion after the storage was full.
 */
import { expect, test } from 'vitest'
import type { KeyValueStore } from '../storageInterfaces'
import { TransactionalStore } from './transactionalStore'

/** Simulates an app that is killed after this number of writes. */
function crashingStore(texts: Map<string, string>, writes: number): KeyValueStore {
  const write = (work: () => void) => {
    // Once the count is used up, writes are dropped silently while reads go on, so the code under
    // test doesn't notice the crash.
    if (writes-- > 0) work()
  }
  return {
    get: key => texts.get(key) ?? null,
    set: (key, text) => write(() => texts.set(key, text)),
    remove: key => write(() => texts.delete(key)),
    keys: () => [...texts.keys()],
  }
}

test('all changes of a transaction survive or none, whenever the app is killed', () => {
  for (let writes = 0; writes < 6; writes++) {
    const texts = new Map([['draft', 'hello']])
    const store = new TransactionalStore(crashingStore(texts, writes))
    store.transaction(() => {
      store.remove('draft')
      store.set('outbox', 'hello')
      // The transaction reads its own changes, even with 0 writes allowed.
      expect([store.get('draft'), store.get('outbox')]).toEqual([null, 'hello'])
    })
    // Opens the same `texts` again with 10 writes, enough to let a restart finish or undo what was
    // left.
    const reopened = new TransactionalStore(crashingStore(texts, 10))
    const storedKeys = reopened.keys()
    expect([['draft'], ['outbox']], `after ${writes} writes`).toContainEqual(storedKeys)
  }
})

test('a deletion that failed because the storage was full is repeated after the next successful write', () => {
  const texts = new Map([['draft', 'hello']])
  const store = new TransactionalStore({
    ...crashingStore(texts, 100),
    set: () => {
      throw new Error('The storage is full.')
    },
  })
  store.transaction(() => {
    store.remove('draft')
    store.set('outbox', 'hello')
  })
  expect([store.isFull(), [...texts.keys()]]).toEqual([true, ['draft']])
  store.transaction(() => {
    store.abortIfChangedByOtherWindow('outbox')
    store.remove('outbox')
  })
  // `set` still throws here, so the draft can only have gone through a repeated `remove`.
  expect([store.isFull(), [...texts.keys()]]).toEqual([false, []])
})
