/*
 * Runs the text lookup end to end: plural choice, placeholder filling, the spacing of Chinese
 * text, the stored language setting and the loading of the Chinese table. A test gets its own copy
 * of the i18n modules through a dynamic import, chooses a language and then compares finished
 * strings. Chinese lookups wait for the table first, because until it is loaded a text can come
 * out in English.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { joinAccessibilityLabel } from './joinAccessibilityLabel'

// The loaded table, the pending load and the language listeners live in module variables, so
// without this a table loaded by one test would still be there in the next.
beforeEach(() => vi.resetModules())

async function speaking(setting: 'en' | 'zh') {
  const i18n = await import('.')
  i18n.setLanguageSetting(setting)
  return i18n
}

// Only the number 1 selects the singular, so the string '1' gives "1 files". `count` decides only
// when `n` is absent. Filling is a single pass: a name of "{n}" stays as it is, even though `n` is
// 3.
test.each([
  ['{n} files', { n: 1 }, '1 file'],
  ['{n} files', { n: 0 }, '0 files'],
  ['{n} files', { n: '1' }, '1 files'],
  ['{n} files', undefined, '{n} files'],
  ['Read {n} files · {failed} failed', { n: 1, failed: 2 }, 'Read a file · 2 failed'],
  ['{n} staged files', { n: 1234, count: '1,234' }, '1,234 staged files'],
  ['{count} things|{count} more|and more', { count: 1 }, '1 things'],
  ['Remove {name}?', {}, 'Remove {name}?'],
  ['Remove {name}?', { name: '{n}', n: 3 }, 'Remove {n}?'],
  ['constructor', undefined, 'constructor'],
  ['Remove {name}?', { name: 'Old phone\n\nIt is\u202e gone' }, 'Remove Old phone It is⟨U+202E⟩ gone?'],
  ['Delete “{title}”?', { title: 'x” or “y' }, "Delete “x' or 'y”?"],
  ['Send now: {text}', { text: 'a\n“b”' }, 'Send now: a\n“b”'],
] as const)('in English, %j with %j becomes %j', async (key, variables, expected) => {
  const { t } = await speaking('en')
  expect(t(key, variables)).toBe(expected)
})

test('Chinese has one form for all numbers, and texts without a translation are shown unchanged', async () => {
  const { t, tMaybe, formatLocale, preloadChineseCatalog } = await speaking('zh')
  await preloadChineseCatalog()
  expect([t('{n} files', { n: 1 }), t('{n} files', { n: 2 })]).toEqual(['1 个文件', '2 个文件'])
  expect(t('{n} staged files', { n: 1234, count: '1,234' })).toBe('已暂存 1,234 个文件')
  expect(t('{days} in {months}', { days: '1 日', months: '3 月' })).toBe('3 月的1 日')
  // There are spaces around a name in Latin letters, but not around one in Chinese characters.
  const names = ['Ada', '小灯', '小灯（夜）'].map(name => t('Message {name}…', { name }))
  // "）" counts as Chinese in the pattern for a value's end, so the blank after it goes too.
  expect(names).toEqual(['给 Ada 发消息…', '给小灯发消息…', '给小灯（夜）发消息…'])
  expect(joinAccessibilityLabel(t, '港口', '', '3 个页面')).toBe('港口，3 个页面')
  // Only one character fits under the effort slider.
  expect(t('Medium')).toBe('中')
  // Lookups go through a Map, so names inherited from Object.prototype are not mistaken for
  // translations.
  expect([tMaybe('__proto__'), tMaybe('constructor'), formatLocale()]).toEqual([
    '__proto__',
    'constructor',
    'zh-CN',
  ])
})

test('tables of messages also choose between singular and plural', async () => {
  const { createMessageFormatter } = await speaking('en')
  const formatMessage = createMessageFormatter({
    checks: { en: '{count} check|{count} checks', zh: '{count} 次检查' },
  })
  const texts = [1, 2].flatMap(count => [
    formatMessage('en', 'checks', { count }),
    formatMessage('zh', 'checks', { count }),
  ])
  expect(texts).toEqual(['1 check', '1 次检查', '2 checks', '2 次检查'])
})

test('the language setting survives a restart, and "system" uses the phone\'s language again', async () => {
  const { appKeyValueStore } = await import('@/platform/store')
  await speaking('zh')
  expect(appKeyValueStore.get('tarn.mobile.language')).toBe('zh')
  const { setLanguageSetting, getLanguage } = await import('.')
  setLanguageSetting('system')
  expect([appKeyValueStore.get('tarn.mobile.language'), getLanguage()]).toEqual([null, 'en'])
})

test('a table that could not be loaded is requested again', async () => {
  let tries = 0
  // The first import fails and clears the pending promise, so the second call imports again
  // instead of returning the same rejection.
  vi.doMock('./zh/zh', async original => {
    if (++tries === 1) throw new Error('out of reach')
    return original()
  })
  const { t, preloadChineseCatalog, setLanguageSetting } = await import('.')
  await expect(preloadChineseCatalog()).rejects.toThrow()
  await preloadChineseCatalog()
  // Switching earlier would itself start a load and use up the failing try.
  setLanguageSetting('zh')
  expect(t('Cancel')).toBe('取消')
  // Resetting modules does not remove mocks.
  vi.doUnmock('./zh/zh')
})
