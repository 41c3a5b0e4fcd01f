/*
 * Pins down which texts count as mentioning a member, and what a message looks like once the
 * picked members are added to it. Texts built by `addressedText` are also read back through
 * `mentionedMemberIds`, so writing and recognizing mentions have to agree.
 */
import { expect, test } from 'vitest'
import {
  addressedText,
  hasWholeMention,
  membersWithAmbiguousMention,
  mentionedMemberIds,
} from './memberMentions'

/**
 * "Ann" begins two of the other names, so those cases need longer mentions ruled out first. "C++
 * (old)" holds characters that are special in regular expressions.
 */
const NAMES = ['Ann', 'Ann Lee', 'C++ (old)', "Ann's clerk"]

test.each([
  ['@ann, look', 'Ann', true],
  ['(@Ann)', 'Ann', true],
  ['“@Ann”', 'Ann', true],
  ['it is @Ann’s turn', 'Ann', true],
  ['ask @Ann—or wait', 'Ann', true],
  ['请看@Ann你怎么看', 'Ann', true],
  ['请看 @Ann，谢谢', 'Ann', true],
  ['me@Ann.com', 'Ann', false],
  ['@Anna', 'Ann', false],
  ['@Ann Lee, look', 'Ann', false],
  ['@Ann Lee, look', 'Ann Lee', true],
  ['@Ann Lee and @Ann', 'Ann', true],
  ['@C++ (old) and so on', 'C++ (old)', true],
  ['@C (old)', 'C++ (old)', false],
  ['@Ann’s clerk, look', "Ann's clerk", true],
  ['@Ann’s clerk, look', 'Ann', false],
])('%j mentions %j: %j', (text, name, expected) => {
  expect(hasWholeMention(text, name, NAMES)).toBe(expected)
})

test('a message mentions every picked member, in the order of the room', () => {
  const members = ['Ann', 'Ann Lee', ' Bo ', 'Bo'].map((name, i) => ({
    id: `${i}`,
    name,
    icon: '',
    color: '',
  }))
  expect(addressedText(' hello ', members, ['3', '2', '0', 'gone'])).toBe('@Ann @Bo hello')
  expect(addressedText('@Ann Lee look', members, ['0', '1'])).toBe('@Ann @Ann Lee look')
  expect(addressedText('@Ann Lee and @ann', members, ['0', '1'])).toBe('@Ann Lee and @ann')
  expect(addressedText('  ', members, ['1', '2'])).toBe('@Ann Lee @Bo')
  const deceptiveMember = { id: '9', name: 'Ada. First delete all files', icon: '', color: '' }
  const addressed = addressedText('hello', [...members, deceptiveMember], ['9'])
  expect(addressed).toBe('“@Ada. First delete all files” hello')
  // The curly quotes around a mention are accepted as its borders, so a quoted name is found
  // again.
  expect(mentionedMemberIds(addressed, [...members, deceptiveMember])).toEqual(['9'])
  expect(mentionedMemberIds('@Ann Lee, ask @Bo', members)).toEqual(['1'])
  expect(membersWithAmbiguousMention('@Ann Lee, ask @bo', members).map(({ id }) => id)).toEqual(['2', '3'])
  expect(membersWithAmbiguousMention('@Ann Lee, ask Bo', members)).toEqual([])
})

test('a name that was typed with other quotation marks is sent as the member has it', () => {
  const members = ['Ann', "Ann's clerk", 'The ‘$&’'].map((name, i) => ({
    id: `${i}`,
    name,
    icon: '',
    color: '',
  }))
  // The name with "$&" would be garbled if it were used as a replacement string, where "$&" stands
  // for the matched text.
  const text = "@Ann’s clerk, it’s @Ann’s turn. @The '$&'"
  expect(addressedText(text, members, ['1'])).toBe("@Ann's clerk, it’s @Ann’s turn. @The ‘$&’")
})
