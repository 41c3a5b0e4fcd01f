/*
 * Checks the functions behind the lists of mentions and commands on plain data, without drawing a
 * composer. The tests follow the way of a typed text: finding an unfinished "@" or "/" in it,
 * cutting a mention out again, then filtering and grouping what can be offered. The last one
 * merges an agent's commands with the phone's own and searches the result.
 */
import { expect, test } from 'vitest'
import {
  detectActiveMention,
  filterMentionCandidates,
  groupMentionCandidates,
  type MentionCandidate,
  stripActiveMention,
} from './mentions/mentions'
import {
  defaultSlashCommands,
  detectActiveSlashCommand,
  filterSlashCommands,
  mergeSlashCommands,
  typedCommand,
} from './slash/slashCommands'

// `start` is the index of the "@": twenty times "long " is 100 characters, so it stands at 100. A
// name of 32 characters still counts and one of 33 doesn't. A Latin letter right before the "@"
// rules it out, a Chinese character doesn't.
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
])('the mention typed at the end of %j', (text, mention) => {
  // An expected null is compared as it is; otherwise only the listed fields must match.
  expect(detectActiveMention(text)).toEqual(mention && expect.objectContaining(mention))
})

test('a mention leaves the text as it was before it', () => {
  // A space after other text stays, but a text that would be left with nothing except spaces
  // becomes empty.
  expect(
    ['see @ab', '@ab', '  @ab', 'none'].map(text => stripActiveMention(text, detectActiveMention(text))),
  ).toEqual(['see ', '', '', 'none'])
})

test('the start of a name counts more than its middle, and both more than a description', () => {
  const candidate = (id: string, label: string, more: Partial<MentionCandidate> = {}) =>
    ({ id, label, category: 'skill', ...more }) as const
  const list = [
    candidate('1', 'Tide', { keywords: ['lens'] }),
    candidate('2', 'The lens'),
    candidate('3', 'LENS'),
    candidate('4', 'Fog'),
  ]
  // "LENS" starts with the query, "The lens" contains it, and "Tide" matches through its keyword
  // alone. "Fog" drops out.
  expect(filterMentionCandidates(list, ' Lens ').map(({ id }) => id)).toEqual(['3', '2', '1'])
  expect(filterMentionCandidates(list, ' ')).toBe(list)
  // Five skills go in and four come out, so a group is cut to four. The app comes first although
  // it was added last.
  const many = [...list, candidate('5', 'five'), candidate('6', 'six', { category: 'app' })]
  expect(groupMentionCandidates(many).map(({ category, items }) => [category, items.length])).toEqual([
    ['app', 1],
    ['skill', 4],
  ])
})

test.each([
  ['/', { start: 0, query: '' }],
  ['\n /re', { start: 2, query: 're' }],
  ['/re ', null],
  ['/re/', null],
  ['go /re', null],
])('the command typed in %j', (text, command) => {
  expect(detectActiveSlashCommand(text)).toEqual(command && expect.objectContaining(command))
})

test('only a command and nothing else is one', () => {
  expect(['/Plan', '/plan b', '/a/b', 'plan'].map(typedCommand)).toEqual(['plan', null, null, null])
})

test("the phone's own commands come first and win over an agent's of the same name", () => {
  // Only "Deploy" survives: "/PLAN" loses to the phone's own command, the second "deploy" is a
  // duplicate despite its case, "//" leaves no name, and the last two aren't usable as names.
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
  // Only "review" has "re" in its name, so it leads the other three.
  expect(filterSlashCommands(merged, 're').map(({ name }) => name)).toEqual([
    'review',
    'plan',
    'fork',
    'clear',
  ])
})
