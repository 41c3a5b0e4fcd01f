/*
 * Checks that `phoneWord` prefers a label's phone form in either language and falls back to the
 * full text without one.
 */
import { expect, test } from 'vitest'
import { COMPOSER_WORDS, EFFORT_WORDS, phoneWord } from './localizedLabels'

test('a phone shows the short form if there is one', () => {
  const { medium, high } = EFFORT_WORDS
  expect([phoneWord(medium, 'zh'), phoneWord(medium, 'en')]).toEqual(['中', 'Medium'])
  expect([phoneWord(high, 'zh'), phoneWord(high, 'en')]).toEqual(['高', 'High'])
  expect(phoneWord(COMPOSER_WORDS.askAnything, 'en')).toBe('Ask Tarn anything…')
})
