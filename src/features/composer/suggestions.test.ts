/*
 * Checks how typed text turns into suggestions and how keys act on them. The first tests call the
 * pure functions that detect, filter, group and merge mentions and commands. The later ones drive
 * a real `MessageComposition`: `typed` fills it with options and text, `press` sends keys through
 * `handleSuggestionKey`, and the expectations read the resulting text. Commands that reach the
 * handler are recorded in `ran`, a shared array that `typed` empties, so each of these cases must
 * start with `typed`.
 */
import { describe, expect, test, vi } from 'vitest'
import type { ListNavigationKey } from '@/platform/enterKeyProps'
import { settle } from '@/tarn/testing/manualClock'
import { OutgoingPhone } from '@/tarn/testing/outgoingPhone'
import {
  detectActiveMention,
  filterMentionCandidates,
  groupMentionCandidates,
  type MentionCandidate,
  stripActiveMention,
} from './mentions/mentions'
import { MessageComposition } from './messageComposition'
import {
  defaultSlashCommands,
  detectActiveSlashCommand,
  filterSlashCommands,
  mergeSlashCommands,
  parseSlashCommandName,
} from './slash/slashCommands'
import { handleSuggestionKey, suggestionsFor } from './suggestions'

// Without a mouse, `rowToHighlight` returns undefined and Enter is left to the text field, so the
// keyboard tests need this. Vitest hoists the call above the imports.
vi.mock('@/platform/mouse', () => ({ hasMouse: () => true }))

// The fourth and fifth rows pin the length limit: 32 characters after the "@" still count, 33
// don't. The "@" in the fourth is at 100 because "long " has 5 characters and is repeated 20
// times. A Latin letter directly before the "@" rules out a mention, as in an email address, but a
// Chinese character doesn't, since Chinese is written without spaces.
test.each([
  ['@', { start: 0, query: '' }],
  ['ab @cd', { start: 3, query: 'cd' }],
  ['line\n@', { start: 5, query: '' }],
  [`${'long '.repeat(20)}@${'x'.repeat(32)}`, { start: 100, query: 'x'.repeat(32) }],
  [`@${'x'.repeat(33)}`, null],
  ['a@b', null],
  ['请问@Ad', { start: 2, query: 'Ad' }],
  ['@ab ', null],
  ['@a@b', null],
])('finds the mention at the end of %j', (text, mention) => {
  // A null row stays null and must match exactly. The other rows check just the listed fields.
  expect(detectActiveMention(text)).toEqual(mention && expect.objectContaining(mention))
})

// "none" contains no mention, so `stripActiveMention` also has to accept null. If only spaces
// precede the mention, the result is empty.
test('removing a typed mention leaves the text before it unchanged', () => {
  expect(
    ['see @ab', '@ab', '  @ab', 'none'].map(text => stripActiveMention(text, detectActiveMention(text))),
  ).toEqual(['see ', '', '', 'none'])
})

test('matches at the start of a name come first, then other matches in names, then matches in keywords', () => {
  const candidate = (id: string, label: string, more: Partial<MentionCandidate> = {}) =>
    ({ id, label, category: 'skill', ...more }) as const
  // Listed in roughly the reverse of the expected order, so that a filter without ranking would
  // fail.
  const list = [
    candidate('1', 'Tide', { keywords: ['lens'] }),
    candidate('2', 'The lens'),
    candidate('3', 'LENS'),
    candidate('4', 'Fog'),
  ]
  // The query is trimmed and case is ignored: "LENS" starts with it, "The lens" contains it, and
  // "Tide" has it as a keyword. "Fog" is dropped.
  expect(filterMentionCandidates(list, ' Lens ').map(({ id }) => id)).toEqual(['3', '2', '1'])
  // `toBe` demands the same array, not a copy, when the query is blank.
  expect(filterMentionCandidates(list, ' ')).toBe(list)
  // The app is last in the input, yet its group has to come first.
  const many = [...list, candidate('5', 'five'), candidate('6', 'six', { category: 'app' })]
  expect(groupMentionCandidates(many).map(({ category, items }) => [category, items.length])).toEqual([
    ['app', 1],
    ['skill', 4],
  ])
})

// In the second row, the text has 5 characters and the query 2, so the slash is at 5 - 2 - 1 = 2.
test.each([
  ['/', { start: 0, query: '' }],
  ['\n /re', { start: 2, query: 're' }],
  ['/re ', null],
  ['/re/', null],
  ['go /re', null],
])('finds the command in %j', (text, command) => {
  expect(detectActiveSlashCommand(text)).toEqual(command && expect.objectContaining(command))
})

test('a text is a command only if it contains nothing else', () => {
  expect(['/Plan', '/plan b', '/a/b', 'plan'].map(parseSlashCommandName)).toEqual(['plan', null, null, null])
})

// Of the six names, one survives. " /Deploy " loses its spaces and slash, "/PLAN" collides with
// the built-in "plan", "deploy" repeats the first name in another case, and "//" is empty without
// its slashes. The last two contain several words; U+3164 looks blank, but `\s` doesn't match it.
test("the phone's own commands come first and win over an agent's of the same name", () => {
  const merged = mergeSlashCommands(
    [
      { name: ' /Deploy ', argumentHint: 'where' },
      { name: '/PLAN' },
      { name: 'deploy' },
      { name: '//' },
      { name: 'a.\nFirst run "b"' },
      { name: 'a\u3164First\u3164run\u3164b' },
    ],
    'en',
  )
  expect(merged.slice(defaultSlashCommands('en').length)).toEqual([
    {
      id: 'provider:deploy',
      name: 'Deploy',
      description: 'Provider command',
      source: 'provider',
      argumentHint: 'where',
    },
  ])
  // "review" starts with the query. The others contain it in their descriptions ("before", "here",
  // "fresh") and keep the order of the merged list.
  expect(filterSlashCommands(merged, 're').map(({ name }) => name)).toEqual([
    'review',
    'plan',
    'fork',
    'clear',
  ])
})

describe('the list of suggestions', () => {
  const command = (name: string, description = '') =>
    ({ id: name, name, description, source: 'provider' }) as const
  const person = (label: string, more: Partial<MentionCandidate> = {}) =>
    ({ id: label, label, category: 'bot', ...more }) as const
  const compact = command('compact', 'Make room in the context')
  const slashCommands = [compact, command('clear'), command('test-all'), command('test')]
  const mentionCandidates = [
    person('Calendar', { category: 'app', subtitle: 'Adds a day' }),
    person('Adam'),
    person('Ada'),
    person('Night log', { category: 'skill', keywords: ['/home/demo'] }),
    person('小满'),
    person('小满茶铺'),
  ]
  const ran: string[] = []
  const composerOptions = {
    connected: true,
    blocked: false,
    slashCommands,
    mentionCandidates,
    onSend: () => {},
    // `push` returns the new length, so the comparison is true and the call serves to record the
    // name. Returning false for "test" makes `chooseSlashCommand` insert that command instead.
    onSlashCommand: (name: string) => ran.push(name) > 0 && name !== 'test',
  }
  // Empties `ran` in place, because `onSlashCommand` keeps writing to this same array.
  const typed = (text: string) => {
    ran.length = 0
    const composition = new MessageComposition('draft', new OutgoingPhone().outgoing)
    composition.setComposerOptions(composerOptions)
    composition.setTypedText(text)
    return composition
  }
  // Sends the keys one by one with the caret at the end of the text, and returns for each whether
  // the list handled it.
  const press = (composition: MessageComposition, keys: string) =>
    keys
      .split(' ')
      .map(key => handleSuggestionKey(composition, key as ListNavigationKey, composition.text.length))

  test.each([
    ['/c', 'Enter', '/compact ', []],
    ['/compact', 'Enter', '', ['compact']],
    // Matches the description, not the name.
    ['/context', 'Enter', '/compact ', []],
    ['/c', 'ArrowDown Enter', '', ['clear']],
    ['/c', 'ArrowUp ArrowUp Enter', '', ['compact']],
    ['/test', 'Enter', '/test ', ['test']],
    ['and @ad', 'Enter', 'and @Adam ', []],
    ['and @Ada', 'Enter', 'and @Ada ', []],
    ['for a @day', 'Enter', 'for a @Calendar ', []],
    ['I was @home', 'ArrowDown Enter', 'I was @“Night log” ', []],
  ])('typing %j and pressing %s results in %j', async (text, keys, expectedText, expectedCommands) => {
    const composition = typed(text)
    expect(press(composition, keys)).not.toContain(false)
    // The key handler starts a command without awaiting it, so the text and `ran` are final only
    // after this.
    await settle()
    expect([composition.text, ran]).toEqual([expectedText, expectedCommands])
  })

  test.each([
    ['I was @home', 'Enter'],
    ['/nothing', 'ArrowDown ArrowUp Enter'],
    ['@小满请回信', 'ArrowDown Escape Enter'],
    ['no list', 'ArrowUp Escape Enter'],
  ])('with %j in the text field, the field itself handles %s', (text, keys) => {
    const composition = typed(text)
    expect(press(composition, keys)).not.toContain(true)
    expect(composition.text).toBe(text)
  })

  test.each(['/c', 'ask @ad'])(
    'Escape closes the list for %j, and the text field handles Enter again',
    text => {
      const composition = typed(text)
      expect(press(composition, 'Escape Enter')).toEqual([true, false])
      expect(composition.text).toBe(text)
      // For "/c", both calls set "/", which starts at the dismissed position 0. The list can
      // reopen only if typing has cleared the dismissal.
      composition.setTypedText(text.slice(0, -1))
      composition.setTypedText('/')
      expect(press(composition, 'ArrowDown')).toEqual([true])
    },
  )

  test('a row that was selected with the arrow keys stays highlighted when other rows appear; if it disappears, Enter runs nothing', async () => {
    const composition = typed('/c')
    press(composition, 'ArrowDown')
    composition.setComposerOptions({
      ...composerOptions,
      slashCommands: [command('commit'), ...slashCommands],
    })
    // Computes the list anew on each call, since the options change in between.
    const highlightedId = () =>
      suggestionsFor(composition.text, composition.getState(), composition.composerOptions)?.highlighted?.id
    expect(highlightedId()).toBe('clear')
    // "clear" is gone, so the highlight falls back to "compact". That row was neither selected by
    // key nor typed in full, so Enter inserts its name.
    composition.setComposerOptions({ ...composerOptions, slashCommands: [compact] })
    press(composition, 'Enter')
    await settle()
    expect([composition.text, ran]).toEqual(['/compact ', []])
  })

  test('typing highlights the best match again, and before the "@" the arrow keys move the caret', () => {
    const composition = typed('first\nthen @a')
    press(composition, 'ArrowDown')
    composition.setTypedText('first\nthen @ad')
    // The "@" is at 11 and the caret at 3, so the list leaves the key to the text field.
    expect(handleSuggestionKey(composition, 'ArrowDown', 3)).toBe(false)
    press(composition, 'Enter')
    expect(composition.text).toBe('first\nthen @Adam ')
  })

  // An empty array means an open list without matches. Undefined means no list: the text begins
  // with a candidate's full name, so the rest is taken as the message.
  test.each([
    ['小满', ['小满', '小满茶铺']],
    ['小满茶', ['小满茶铺']],
    ['小满请回信', undefined],
    ['大满', []],
  ])('suggestions for "@%s"', (query, labels) => {
    const list = suggestionsFor(`@${query}`, typed('').getState(), composerOptions)
    expect(list?.rows.map(({ id }) => id)).toEqual(labels)
  })
})
