/*
 * Checks how watch rules are evaluated, from single conditions and patterns to changes between
 * readings, and how sources are described. Change detection is the part with memory: its tests go
 * through one helper, which hands the state returned by each check to the next and reduces each
 * result to a number of records. An expected list such as [0, 1, 0] therefore reads as a timeline.
 * The other tests pass literal values straight to a function and compare the complete result.
 */
import { expect, test } from 'vitest'
import { createPatternGenerator } from '../testing/createPatternGenerator.ts'
import { compileSafePattern } from './safePattern.ts'
import type { WatchStateRule } from './task.ts'
import { evaluateStatefulWatchDetector, type WatchDetectorState } from './watchChanges.ts'
import { formatPredicateCondition, summarizeAutomationWatch, watchSourceKey } from './watches.ts'
import { evaluateAutomationFilterRules, evaluateAutomationPredicate } from './watchFilters.ts'
import { parseWatchDurationMs, resolveWatchTemplateArgs } from './watchTimes.ts'

/**
 * The number-like fields differ in form on purpose: " 12 " converts to 12 and "0x10" to 16, while
 * the blank text and the boolean must not become 0 and 1 in comparisons.
 */
const MAIL = {
  subject: 'Open PR',
  from: { address: 'a@b.c' },
  labels: ['Work', 5],
  count: ' 12 ',
  hex: '0x10',
  size: 5,
  empty: '',
  none: null,
  yes: true,
}

// "constructor" must not exist, because only a record's own properties count. For "exists", a
// value of false inverts the question, so null satisfies it. "contains" ignores case within a
// text, but compares array items strictly, so "work" doesn't find "Work". "not_in" without an
// array is false, not true.
test.each<[field: string, op: string, value: unknown, holds: boolean]>([
  ['from.address', 'eq', 'a@b.c', true],
  ['size', 'eq', '5', false],
  ['constructor', 'exists', undefined, false],
  ['labels.0', 'eq', 'Work', true],
  ['size', 'in', [5, 'x'], true],
  ['size', 'not_in', 'x', false],
  ['subject', 'contains', 'pr', true],
  ['labels', 'contains', 'work', false],
  ['labels', 'contains', 5, true],
  ['count', 'gt', 10, true],
  ['hex', 'lte', 16, true],
  ['yes', 'gte', 0, false],
  ['empty', 'lt', 1, false],
  ['missing', 'lt', 1, false],
  ['empty', 'exists', undefined, false],
  ['none', 'exists', false, true],
  ['subject', 'matches', '^open\\s', true],
  ['size', 'matches', '5', true],
  ['subject', 'sounds-like', 'x', false],
])('the condition "%s %s %s" is %s', (field, op, value, holds) => {
  expect(evaluateAutomationPredicate({ field, op, value: value as never }, MAIL)).toBe(holds)
})

test('a filter without rules accepts every record', () => {
  expect(evaluateAutomationFilterRules([], [1, 2])).toEqual({ matched: [1, 2], droppedCount: 0 })
  const rules = [{ field: 'n', op: 'gt', value: 1 } as const]
  expect(evaluateAutomationFilterRules(rules, [{ n: 1 }, { n: 2 }])).toEqual({
    matched: [{ n: 2 }],
    droppedCount: 1,
  })
})

test('rejects patterns with nested repeats, at any depth', () => {
  // More than nested repeats is refused here: a choice inside a repeat, an unclosed group, a
  // pattern of 257 characters, a back reference and a huge count. The filter keeps those that
  // compile, so a failure names them.
  const refused = ['a(b+)+c', '(a|b)*', '(x{2,})?', '((a+))+$', '(', 'a'.repeat(257), '(a)\\1', '(?:){99999}']
  expect(refused.filter(pattern => compileSafePattern(pattern))).toEqual([])
  // The text has six UTF-16 units but three characters, so this only matches if each part of the
  // pattern takes a whole emoji.
  expect(compileSafePattern('^.[😀]\\u{1f600}$')!.test('😀😀😀')).toBe(true)
  const accepted = ['(ab)+', '(a+)', '(a{3})+', 'a+b*']
  expect(accepted.filter(pattern => !compileSafePattern(pattern)?.test('aaab'))).toEqual([])
  // The only "b" is character 8193, behind the part of the text that may produce a match.
  expect(compileSafePattern('b')!.test(`${'a'.repeat(8192)}b`)).toBe(false)
})

/**
 * Compares the results with the built-in RegExp, which is slow only for long texts. The texts contain no complete
 * surrogate pairs, because some engines find matches in the middle of one.
 */
test.each([1, 2, 3])('random patterns match the same texts as the built-in RegExp (seed %i)', seed => {
  const random = createPatternGenerator(seed)
  let compared = 0
  for (let round = 0; round < 4000; round++) {
    const source = random.pattern()
    const safe = compileSafePattern(source)
    if (!safe) continue
    const text = random.text(['a', 'b', 'A', '中', ' ', '\n', '\ud83d'], 8)
    compared++
    // Source and text are on both sides so that a failure shows which pair differs.
    expect([source, text, safe.test(text)]).toEqual([source, text, new RegExp(source, 'iu').test(text)])
  }
  // Refused patterns are skipped above. Without this minimum, the test would also pass if nearly
  // all of them were refused.
  expect(compared).toBeGreaterThan(1000)
})

/** Passes the readings to the detector one after the other. Returns how many records each check reports. */
function countReportedRecords(
  stateRule: WatchStateRule | undefined,
  readings: readonly (readonly unknown[])[],
  nowMs = 0,
) {
  let prevState: WatchDetectorState | undefined
  return readings.map(records => {
    // The fingerprint is a text because the detector compares it with ===. Two arrays with equal
    // content would count as different.
    const result = evaluateStatefulWatchDetector({
      stateRule,
      prevState,
      records,
      fingerprint: JSON.stringify(records),
      nowMs,
    })!
    prevState = result.nextState
    // A change without records also gives 0, as when a list becomes empty and no rule is set.
    return result.changed ? result.records.length : 0
  })
}

const values = (...list: unknown[]) => list.map(n => [{ n }])

test('each rule detects its changes', () => {
  expect(countReportedRecords(undefined, [[], [], [1, 2], [1, 2], []])).toEqual([0, 0, 2, 0, 0])
  expect(countReportedRecords({ op: 'latest' }, [[], [1, 2], [1]])).toEqual([0, 1, 1])
  // The repeated id within the first reading counts once, because a key is marked as seen as soon
  // as it is met.
  expect(
    countReportedRecords({ op: 'new_items' }, [[{ id: 1 }, { id: 1 }], [{ id: 2 }, { id: 1 }], []]),
  ).toEqual([1, 1, 0])
  // The empty reading stores no snapshot, so the next one is still the first and is reported.
  // Adding "m" isn't a change, because only "n" is watched.
  expect(
    countReportedRecords({ op: 'diff', watch: ['n'] }, [[], [{ n: 1 }], [{ n: 1, m: 2 }], [{ n: 2 }]]),
  ).toEqual([0, 1, 0, 1])
  expect(countReportedRecords({ op: 'diff' }, [[{ text: 'a' }], [{ text: 'a' }], [{ text: 'b' }]])).toEqual([
    1, 0, 1,
  ])
  expect(
    countReportedRecords(
      { op: 'transition', field: 'n', to: 'merged' },
      values('open', 'merged', 'merged', 'open', 'merged'),
    ),
  ).toEqual([0, 1, 0, 0, 1])
  // Without `rearmAt` the rule stays armed, so 150 and 160 both fire.
  expect(countReportedRecords({ op: 'crossed', field: 'n', above: 100 }, values(150, 160, null, 20))).toEqual(
    [1, 1, 0, 0],
  )
  const once = { op: 'crossed', field: 'n', below: 10, rearmAt: 20, forTicks: 2 } as const
  // The second 5 completes the two ticks, fires and disarms the rule. 15 is still below 20, so the
  // next 5 isn't counted. 25 rearms the rule, and counting starts again with the last two
  // readings.
  expect(countReportedRecords(once, values(5, 5, 5, 15, 5, 25, 5, 5))).toEqual([0, 1, 0, 0, 0, 0, 0, 1])
  const hour = 3_600_000
  const times = [{ at: 0 }, { at: new Date(2 * hour).toISOString() }, { at: 'never' }]
  // The limit is 3 h - 1.5 h = 1.5 h. Time 0 is before it, 2 h is after it, and the unreadable
  // time never counts as stale.
  expect(
    countReportedRecords({ op: 'stale', timeField: 'at', olderThan: '1.5h' }, [times], 3 * hour),
  ).toEqual([1])
})

test('reports each item of a long list once, and forgets items that have left the list', () => {
  const items = (from: number, to: number) => Array.from({ length: to - from }, (_, n) => ({ id: from + n }))
  // All 2500 keys are kept although the maximum is 2000, because the items still exist. The third
  // list has 2100 items, of which 100 are known. Ids 0 to 2399 have then left the list and are
  // dropped, so the last ten count as new again.
  const counts = countReportedRecords({ op: 'new_items' }, [
    items(0, 2500),
    items(0, 2500),
    items(2400, 4500),
    items(0, 10),
  ])
  expect(counts).toEqual([2500, 0, 2000, 10])
})

test('parses durations, and replaces time placeholders', () => {
  // Combined units, a sign and a missing unit are all invalid and give 0.
  expect(['30m', '1.5h', ' 2 D', '1h30m', '-1h', '5'].map(parseWatchDurationMs)).toEqual([
    1_800_000, 5_400_000, 172_800_000, 0, 0, 0,
  ])
  // Without `lastSuccessAt`, the last success falls back to `now`, so "since" becomes this time in
  // seconds. It is a number because the placeholder is the whole text, while the one inside the
  // query becomes part of a text.
  const context = { now: '2024-05-01T09:00:00.000Z' }
  const args = { since: '{{ Last_Success : UNIX }}', query: ['after:{{now:iso}} $&'], limit: 5 }
  expect(resolveWatchTemplateArgs(args, context)).toEqual({
    since: 1714554000,
    query: ['after:2024-05-01T09:00:00.000Z $&'],
    limit: 5,
  })
})

test('watched sources have a unique key and a description for logs', () => {
  const repository = { type: 'github', repository: 'Owner/Repo', pullRequest: 12 } as const
  expect(watchSourceKey(repository)).toBe('github:owner/repo#12')
  const filter = [{ field: 'a', op: 'eq', value: 1 } as const]
  const sources = [repository, { type: 'web', url: 'https://shop.example:80/p?q' } as const]
  // The port and the query are left out of the description, and the repository keeps its capitals,
  // unlike in the key.
  expect(summarizeAutomationWatch({ sources, eventFilter: { filter, classify: { fire: 'x' } } })).toBe(
    'GitHub Owner/Repo #12 + Web shop.example/p · Filtered & Smart Classifier',
  )
  // Joining an array turns null into an empty text, hence the blank after the comma.
  expect(formatPredicateCondition({ field: 'a', op: 'in', value: [1, null] })).toBe('a in [1, ]')
})
