/*
 * Checks when kept words are dropped: once they equal the answer or the computer's value, while
 * anything else stays whole.
 */
import { expect, test } from 'vitest'
import { keptText } from './keptFields'

test.each([
  ['Charts', ''],
  ['Maps', 'Maps'],
  ['Charts of the north', 'Charts of the north'],
])('the folder "Charts" was made late, and %j stands in the prompt: %j stays', (now, left) => {
  const words = keptText('new folder')
  words.write(now)
  words.takeAnswer('Charts')
  expect(words.read()).toBe(left)
})

// "Ferry" comes again after the row that empties the field, because each row must write its words
// and their base anew.
test.each([
  ['Ferry', { text: 'Boats', isOvertaken: false }],
  ['Boats', { text: '', isOvertaken: false }],
  ['Harbour', { text: 'Boats', isOvertaken: true }],
  ['Ferry', { text: 'Boats', isOvertaken: false }],
])('"Boats" was typed over "Ferry", and the computer has %j now', (now, kept) => {
  const words = keptText('chat name')
  words.write('Boats', 'Ferry')
  expect(words.over(now)).toEqual(kept)
})
