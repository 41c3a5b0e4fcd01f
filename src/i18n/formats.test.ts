/*
 * Checks that one date formatter switches between English and Chinese output and reuses its `Intl`
 * object when a language returns.
 */
import { expect, test, vi } from 'vitest'
import { setLanguageSetting } from '.'
import { createDateFormatter, createNumberFormatter } from './formats'

test('formatters follow the language, and are created only once per language', () => {
  const constructorSpy = vi.spyOn(Intl, 'DateTimeFormat')
  const day = createDateFormatter({ month: 'long', day: 'numeric' })
  const time = new Date(2026, 2, 9).getTime()
  const texts = (['en', 'zh', 'en', 'zh'] as const).map(language => {
    setLanguageSetting(language)
    return `${day(time)} ${createNumberFormatter()(12_345.5)}`
  })
  expect(texts.slice(0, 2)).toEqual(['March 9 12,345.5', '3月9日 12,345.5'])
  expect(texts.slice(2)).toEqual(texts.slice(0, 2))
  // Four calls in two languages construct two objects. Number formatters aren't counted, because
  // the spy only watches `Intl.DateTimeFormat`.
  expect(constructorSpy).toHaveBeenCalledTimes(2)
})
