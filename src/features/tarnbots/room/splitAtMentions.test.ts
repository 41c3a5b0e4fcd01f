/*
 * Checks which parts of a message count as mentions; the expected ones are in square brackets.
 */
import { expect, test } from 'vitest'
import { splitAtMentions } from './splitAtMentions'

test.each([
  ['@Anna, look', '[@Anna], look'],
  ['ask@ann. And @ANNA', 'ask[@ann]. And [@ANNA]'],
  ['@Annabel knows', '@Annabel knows'],
  ['@C++ (x)', '[@C++ (x)]'],
  ['问@小明，好', '问[@小明]，好'],
  ['Ask @Bo’s clerk', 'Ask [@Bo’s clerk]'],
])('finds the mentions in "%s"', (text, marked) => {
  // Includes a padded name, an empty one and a straight apostrophe where the message has a curly
  // one.
  const pieces = splitAtMentions(text, ['Ann', 'Anna ', 'C++ (x)', '', '小明', "Bo's clerk"])
  expect(pieces.map(piece => (piece.isMention ? `[${piece.text}]` : piece.text)).join('')).toBe(marked)
})
