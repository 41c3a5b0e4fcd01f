/*
 * Checks the catalog's data and its URL functions against the real tables, without mocks or
 * network access. The first test goes from each entry to its plugin ID and back to the same
 * object. The others send base URLs through normalisation, either directly or by way of the
 * functions that build base lists, icon URLs and package URLs, which shows that those functions
 * apply the same rules.
 */
import { expect, test } from 'vitest'
import {
  normalizeTarnPluginCatalogBaseUrl,
  TARN_PLUGIN_CATALOG,
  TARN_PLUGIN_CATALOG_DEFAULT_BASE_URL,
  TARN_PLUGIN_CATALOG_FEATURED_PLUGIN_IDS,
  tarnPluginCatalogBaseUrls,
  tarnPluginCatalogEntryForPluginId,
  tarnPluginCatalogIconUrl,
  tarnPluginCatalogPackageUrl,
} from './pluginCatalog'

test('every selected plugin has a package', () => {
  // A selected name without a package is silently dropped from the catalog, so the count is what
  // reveals it.
  expect(TARN_PLUGIN_CATALOG).toHaveLength(16)
  expect(TARN_PLUGIN_CATALOG_FEATURED_PLUGIN_IDS).toHaveLength(6)
  for (const entry of TARN_PLUGIN_CATALOG) {
    expect(tarnPluginCatalogEntryForPluginId(`${entry.name}@tarn-catalog`)).toBe(entry)
  }
  expect(tarnPluginCatalogEntryForPluginId('sentry@tarn-bundled')).toBeUndefined()
  expect(tarnPluginCatalogEntryForPluginId('@tarn-catalog')).toBeUndefined()
})

test.each([
  [' ', TARN_PLUGIN_CATALOG_DEFAULT_BASE_URL],
  ['http://LOCALHOST:8080/catalog?v=1#top', 'http://localhost:8080/catalog/'],
  ['https://a.example/v1/?v=1', 'https://a.example/v1/'],
])("accepts %o as the catalog's URL", (input, base) => {
  expect(normalizeTarnPluginCatalogBaseUrl(input)).toBe(base)
})

test.each(['http://a.example/', 'http://[::1]/', 'file:///v1/'])("rejects %o as the catalog's URL", base => {
  const unsafe = 'The Tarn plugin catalog must be served over HTTPS.'
  expect(() => tarnPluginCatalogBaseUrls({ order: 'cn', override: base })).toThrow(unsafe)
  expect(() => tarnPluginCatalogIconUrl(base, { icon: 'icons/a.png' })).toThrow(unsafe)
  // Without an icon the result is null before the base is parsed, so even a rejected base doesn't
  // throw.
  expect(tarnPluginCatalogIconUrl(base, {})).toBeNull()
})

test("the URLs of packages start with the catalog's URL", () => {
  const [superpowers] = TARN_PLUGIN_CATALOG
  expect(superpowers && tarnPluginCatalogPackageUrl(undefined, superpowers)).toBe(
    `${TARN_PLUGIN_CATALOG_DEFAULT_BASE_URL}packages/superpowers-5.0.7.json.gz`,
  )
  const [first, second] = tarnPluginCatalogBaseUrls({ order: 'cn', override: ' ' })
  expect(tarnPluginCatalogBaseUrls({ order: 'global' })).toEqual([second, first])
})
