// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { appKeyValueStore } from '@/platform/store'
import {
  isKnownText,
  preloadChineseCatalog,
  setLanguageSetting,
  t,
  tMaybe,
  useLanguageSetting,
  useT,
} from '.'

/**
 * Vitest moves `vi.mock` above the imports, so the spy comes from `vi.hoisted` to exist when the
 * factory runs.
 */
const loaded = vi.hoisted(() => vi.fn())
vi.mock('./zh/zh', original => {
  loaded()
  return original()
})

test('in English, the Chinese table is only loaded to find out whether the app knows a text', async () => {
  expect([t('Cancel'), tMaybe('Cancel'), isKnownText('{n} files')]).toEqual(['Cancel', 'Cancel', true])
  // Waits for any import that the calls above might have started. Otherwise, the next check could
  // pass too early.
  await vi.dynamicImportSettled()
  expect(loaded).not.toHaveBeenCalled()
  isKnownText('Cancel')
  await preloadChineseCatalog()
  expect(loaded).toHaveBeenCalled()
  // Plain objects inherit `constructor`, so a lookup that includes inherited names would find it.
  expect([isKnownText('Cancel'), isKnownText('constructor')]).toEqual([true, false])
})

const renderedTexts: string[] = []

function Screen() {
  renderedTexts.push(useT()('Cancel'))
  return null
}

function LanguageControl() {
  renderedTexts.push(useLanguageSetting()[0])
  return null
}

test('an open screen renders again when the language changes, and only then', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  // The language was resolved on import, so this locale first counts when the setting changes back
  // to 'system'.
  vi.stubGlobal('navigator', { languages: ['zh-Hant-TW'] })
  await preloadChineseCatalog()
  act(() =>
    createRoot(document.body).render(
      <>
        <Screen />
        <LanguageControl />
      </>,
    ),
  )
  for (const setting of ['zh', 'system', 'en'] as const) act(() => setLanguageSetting(setting))
  // The first render adds 'Cancel' and 'system'. With 'system', the stubbed locale still gives
  // Chinese, so only LanguageControl adds a text. The other two settings change the language and
  // add one text from each component.
  expect(renderedTexts).toEqual(['Cancel', 'system', '取消', 'zh', 'system', 'Cancel', 'en'])
  vi.unstubAllGlobals()
})

test('changing the language in one browser window changes it in the others', async () => {
  setLanguageSetting('en')
  appKeyValueStore.set('tarn.mobile.language', 'zh')
  window.dispatchEvent(new Event('storage'))
  expect(t('Cancel')).toBe('取消')
  setLanguageSetting('en')
})

test('switching back before the other language has loaded renders all pages again', async () => {
  // Earlier tests have loaded the Chinese table. Fresh modules start without it, and both imports
  // below share them.
  vi.resetModules()
  const { setLanguageSetting: choose } = await import('.')
  const { languageRemountKey } = await import('./translate')
  const editions = (['en', 'zh', 'en'] as const).map(language => {
    choose(language)
    return languageRemountKey()
  })
  expect(editions[1]).toBe(editions[0])
  expect(editions[2]).not.toBe(editions[0])
})
