/*
 * Checks the catalog cache against an in-memory store, and the rules that tell managed models from
 * others. The cache tests pass their answers in as functions, so no computer is needed. A second
 * cache on the same store plays the part of the app after a restart, because the two share nothing
 * but the stored text.
 */
import { expect, test } from 'vitest'
import { createMemoryStore } from '@/platform/store.web'
import type { ModelCatalog } from '@/tarn/models/modelCatalog'
import { isTarnCatalogModelIdOrName, isTarnManagedModel, logoHarnessForModel } from './cachedModelCatalog'
import { ModelCatalogCache, storedModelCatalogKey } from './modelCatalogCache'

/**
 * `model` changes only `current`, so two catalogs with the same ids and another `model` differ as
 * a whole but have equal lists.
 */
function catalogOf(models: string[], model = models[0] ?? ''): ModelCatalog {
  return {
    harnesses: [{ id: 'codex', label: 'Codex' }],
    models: models.map(id => ({ id, harness: 'codex', name: id.toUpperCase(), settings: [] })),
    runtimeModes: [],
    current: { harness: 'codex', model, modelSettings: {}, runtimeMode: 'auto', interactionMode: 'default' },
  }
}

const view = { fingerprint: 'http://desk:1', projectId: 'p', chatId: null }
const key = storedModelCatalogKey(view.fingerprint)

test("the last catalog with models is available after a restart, and an unchanged response doesn't notify subscribers", async () => {
  const store = createMemoryStore()
  const cache = new ModelCatalogCache(store)
  const answer = (catalog: ModelCatalog) => cache.refresh(view, 0, async () => catalog)
  const first = catalogOf(['a', 'b'])
  await answer(first)
  let notifications = 0
  cache.subscribe(() => notifications++)
  await answer(catalogOf(['a', 'b']))
  expect([cache.catalogFor(view), notifications]).toEqual([first, 0])
  // `toBe` matters here: an equal answer must keep the old object, or screens that compare by
  // identity would render again.
  expect(cache.catalogFor(view)).toBe(first)

  const storedText = store.get(key)
  // Only `current.model` changes, from a to b, so the view gets the new catalog but nothing is
  // written. The empty catalog that follows also replaces the view's copy, but is never saved as
  // the latest.
  await answer(catalogOf(['a', 'b'], 'b'))
  await answer(catalogOf([]))
  expect(store.get(key)).toBe(storedText)
  expect(cache.catalogFor(view)?.models).toEqual([])

  const afterRestart = new ModelCatalogCache(store)
  expect(afterRestart.latestCatalogOf(view.fingerprint)).toEqual(first)
  expect(afterRestart.latestCatalogOf(view.fingerprint)).toBe(afterRestart.latestCatalogOf(view.fingerprint))
  // Without `keepDisk`, only fingerprints that this cache saved itself are removed, and this one
  // has just read.
  afterRestart.clear()
  expect(store.get(key), 'only read in this run').toBe(storedText)
  cache.clear({ keepDisk: true })
  expect([cache.catalogFor(view), store.get(key)]).toEqual([undefined, storedText])
  cache.clear()
  expect(store.get(key)).toBeNull()
})

test('a catalog is stored again if it was deleted, or if an account has been added', async () => {
  const store = createMemoryStore()
  const cache = new ModelCatalogCache(store)
  const stored = () => new ModelCatalogCache(store).latestCatalogOf(view.fingerprint)
  const catalog = catalogOf(['a'])
  await cache.refresh(view, 0, async () => catalog)
  // Deleted behind the cache's back: the lists in memory still match, so only the look into the
  // store causes the second write.
  store.remove(key)
  await cache.refresh(view, 0, async () => catalog)
  expect(stored()).toEqual(catalog)
  const accounts = [{ id: 'work', provider: 'codex' as const, label: 'Work' }]
  const extended = { ...catalog, accounts, modelsByAccount: { work: catalogOf(['b']).models } }
  await cache.refresh(view, 0, async () => extended)
  expect([stored(), cache.latestCatalogOf(view.fingerprint)]).toEqual([extended, extended])
})

test('damaged data in the store is ignored', () => {
  const store = createMemoryStore()
  for (const text of ['{', '"text"', '{"models":[],"harnesses":{}}']) {
    store.set(key, text)
    expect(new ModelCatalogCache(store).latestCatalogOf(view.fingerprint)).toBeNull()
  }
})

test('views of the same project share one request, until the models change', async () => {
  const cache = new ModelCatalogCache(createMemoryStore())
  const answers: ((catalog: ModelCatalog) => void)[] = []
  const ask = () => new Promise<ModelCatalog>(resolve => answers.push(resolve))
  // Each call passes a new scope object, so sharing depends on the key's text. Revision 1 doesn't
  // wait for revision 0, which makes two requests for four calls.
  const reads = [0, 0, 1, 1].map(revision => cache.refresh({ ...view }, revision, ask))
  expect(answers).toHaveLength(2)
  for (const answer of answers) answer(catalogOf(['a']))
  await Promise.all(reads)
  // Revision 1 was already answered, but finished requests are forgotten, so this one really runs.
  const failing = cache.refresh(view, 1, () => Promise.reject(new Error('gone')))
  await expect(failing).rejects.toThrow('gone')
  expect(cache.catalogFor(view)?.models).toHaveLength(1)
})

// Only the part up to the first slash is dropped: `one/two/gpt-6-luna` becomes `two/gpt-6-luna`,
// which matches nothing.
test.each([
  [' TARN ', true],
  ['  ', false],
  ['anyone/GPT-6-Luna', true],
  ['one/two/gpt-6-luna', false],
  ['claude opus 5.5', true],
  ['my-own-model', false],
])('recognizes %j as a managed model: %s', (name, managed) => {
  expect(isTarnCatalogModelIdOrName(name)).toBe(managed)
})

test('the most reliable information decides the logo: the flag, the account, the catalog, then the name', () => {
  const catalog = catalogOf(['gpt-6-luna'])
  const luna = { harness: 'codex', modelId: 'gpt-6-luna' }
  expect(isTarnManagedModel({ ...luna, tarnManaged: false, accountId: 'codex_tarn' })).toBe(false)
  expect(isTarnManagedModel({ ...luna, accountId: 'codex_tarn' })).toBe(true)
  expect(isTarnManagedModel({ ...luna, accountId: 'codex' })).toBe(false)
  // The catalog's row has no `tarnManaged` flag, which counts as not managed, so the name is never
  // tried.
  expect(logoHarnessForModel({ ...luna, catalog })).toBe('codex')
  expect(logoHarnessForModel({ ...luna, accountId: 'default' })).toBe('tarn')
  // Neither the catalog nor the name knows this model, so the account selected for its agent
  // decides.
  const selected = { ...catalogOf(['x']), selectedAccounts: { codex: 'codex_tarn' } }
  expect(logoHarnessForModel({ harness: 'codex', modelId: 'unknown', catalog: selected })).toBe('tarn')
})
