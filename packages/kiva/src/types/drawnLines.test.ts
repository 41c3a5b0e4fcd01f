// Draws random diagrams like those that agents write, and checks them for misleading lines and labels. SEEDS=1000
// checks more diagrams, SEED=… only one. Each failure contains its seed.
import { expect, it } from 'vitest'
import { fallbackMeasurer } from '../drawing/widths.ts'
import { render } from '../index.ts'
import { agentDiagram, TYPES_WITH_LINES } from '../testing/agentDiagrams.ts'
import { c4Text } from '../testing/c4Text.ts'
import { HUB_TYPES, hubDiagram } from '../testing/hubDiagram.ts'
import { lineFaults } from '../testing/lineFaults.ts'
import { seeds } from '../testing/random.ts'

/**
 * A seed picks its size by its remainder, so a seed that is run alone gets the same size as in the
 * full run: seed 8 gives LARGE[8 % 6], which is 60.
 */
const LARGE = [25, 40, 60, 80, 120, 200]
/** Maximum percentage of links with a fault. */
const MAX_FAULTY_PERCENT = 1
/** The limits for diagrams in which many lines run through the same gaps. */
const MAX_FAULTY_PERCENT_LARGE = 2
const MAX_FAULTY_PERCENT_CROWDED = 4
/** Faults that no diagram may have. */
const SEVERE_FAULT = /behind|through name|boxes overlap|cut off/

/**
 * `links` counts the links of all checked diagrams, including those without faults, because it is
 * the base of the percentage. `faultyDiagrams` omits diagrams without faults, and keeps seed and
 * size so that the failure message tells which diagram to draw again.
 */
interface CheckResult {
  links: number
  faultyDiagrams: { seed: number; size: number; faults: string[] }[]
}

/**
 * The texts are drawn and checked with the same measurer, so that both steps assume the same text
 * widths. `size` has no effect here and is just passed on to the result.
 */
function checkDiagrams(texts: readonly { seed: number; size: number; text: string }[]): CheckResult {
  const result: CheckResult = { links: 0, faultyDiagrams: [] }
  for (const { seed, size, text } of texts) {
    const { svg } = render(text, { measurer: fallbackMeasurer })
    const faults = lineFaults(svg, fallbackMeasurer)
    // A space or a quote must follow, so that longer class names starting with `kiva-edge-` aren't
    // counted. Without a match, `match` returns null, which counts as 0.
    result.links += svg.match(/class="kiva-edge[ "]/g)?.length ?? 0
    if (faults.length > 0) result.faultyDiagrams.push({ seed, size, faults })
  }
  return result
}

/** Counts a link only once, even if it has several faults. */
function faultyPercentage({ links, faultyDiagrams }: CheckResult): number {
  // The second part of a fault stands for the link: "shared end: a, b" is split into "shared end",
  // "a" and "b", and counts for "a". The set is made per diagram, so equal names in two diagrams
  // count twice.
  const faultyLinkCounts = faultyDiagrams.map(
    ({ faults }) => new Set(faults.map(fault => fault.split(/: |, /)[1])).size,
  )
  // 3 faulty links of 600 give 0.5. If no link was drawn at all, 0 / 0 is NaN, which fails the
  // comparison in the tests, so a run that draws no links can't pass.
  return (100 * faultyLinkCounts.reduce((sum, count) => sum + count, 0)) / links
}

const checkRandomDiagrams = (
  type: string,
  count: number,
  sizeOf: (seed: number) => number,
  isLabeled = false,
) =>
  checkDiagrams(
    seeds(count).map(seed => {
      const size = sizeOf(seed)
      return { seed, size, text: agentDiagram(type, seed, size, isLabeled) }
    }),
  )

it.each(TYPES_WITH_LINES)('lines and labels of %s diagrams are unambiguous', type => {
  // Half of the usual limit applies to these diagrams, which allows 1 faulty link in 200. A severe
  // fault fails the test even if the percentage is low enough.
  const result = checkRandomDiagrams(type, 100, () => 0)
  const text = JSON.stringify(result.faultyDiagrams)
  expect(faultyPercentage(result), text).toBeLessThanOrEqual(MAX_FAULTY_PERCENT / 2)
  expect(text).not.toMatch(SEVERE_FAULT)
})

it.each(TYPES_WITH_LINES)(
  'if all links of %s diagrams have labels, each label clearly belongs to its link',
  type => {
    const result = checkRandomDiagrams(type, 60, () => 0, true)
    expect(faultyPercentage(result), JSON.stringify(result.faultyDiagrams)).toBeLessThanOrEqual(
      MAX_FAULTY_PERCENT,
    )
  },
)

// The third column is configuration that has to precede the diagram type, and the fourth is a
// statement that is added after the last line. The second column just completes the name of the
// test.
it.each([
  ['flowchart', 'with stepped edges', '', 'linkStyle default interpolate stepAfter'],
  ['swimlane', 'with stepped edges', '', 'linkStyle default interpolate stepAfter'],
  ['agentflow', 'with stepped edges', '---\nconfig:\n  flowchart:\n    curve: stepBefore\n---\n', ''],
  ['class', 'with little space between nodes', '---\nconfig:\n  class:\n    nodeSpacing: 5\n---\n', ''],
  ['er', 'with little space between ranks', '---\nconfig:\n  er:\n    rankSpacing: 30\n---\n', ''],
])('lines of %s diagrams are unambiguous %s', (type, _, before, after) => {
  const result = checkDiagrams(
    seeds(60).map(seed => ({ seed, size: 0, text: `${before}${agentDiagram(type, seed, 0)}\n${after}` })),
  )
  expect(faultyPercentage(result), JSON.stringify(result.faultyDiagrams)).toBeLessThanOrEqual(
    MAX_FAULTY_PERCENT / 2,
  )
})

it.each(['cloud', 'bang', 'tri', 'flip-tri', 'hourglass', 'bolt', 'fork'])(
  'lines meet a %s shape at different points',
  shape => {
    // The three links below make two lines run between a and b in opposite directions and let
    // three lines meet at a, so the outline of a has to offer three separate points.
    const nodes = ['a', 'b', 'c'].map(id => `${id}@{ shape: ${shape}, label: "Orders" }`)
    for (const direction of ['LR', 'TD']) {
      const text = [`flowchart ${direction}`, ...nodes, 'a --> b', 'b --> a', 'a --> c'].join('\n')
      const { svg } = render(text, { measurer: fallbackMeasurer })
      expect(lineFaults(svg, fallbackMeasurer), direction).toEqual([])
    }
  },
)

it.each(HUB_TYPES)('where many lines of %s diagrams meet, each has its own marker', type => {
  const result = checkDiagrams(seeds(150).map(seed => ({ seed, size: 0, text: hubDiagram(type, seed) })))
  expect(JSON.stringify(result.faultyDiagrams)).not.toContain('shared end: ')
})

const STRAIGHT_EDGES = '---\nconfig:\n  flowchart:\n    curve: linear\n---\n'

it.each([
  ['flowchart TD', 'h <--> a', 'h --- b', 'h <--> c', 'h --- d', 'h <--> e', 'h --- f', 'h <--> g'],
  ['swimlane-beta LR', 'a -->|writes| b', 'b -->|reads| c', 'd --> e', 'a -->|writes| d', 'c -->|HTTP| a'],
])('where straight lines meet at flat angles, each has its own marker (%s)', (...lines) => {
  // Gives each node a label, such as `h[Orders h]`. The word boundaries restrict this to letters
  // that stand alone, so `swimlane-beta` and link labels such as `reads` stay as they are.
  const text = STRAIGHT_EDGES + lines.join('\n').replace(/\b[a-h]\b/g, '$&[Orders $&]')
  expect(checkDiagrams([{ seed: 0, size: 0, text }]).faultyDiagrams).toEqual([])
})

it.each(['architecture', 'c4'])('lines of large %s diagrams have their own markers', type => {
  const { faultyDiagrams } = checkRandomDiagrams(type, 50, () => 25)
  expect(JSON.stringify(faultyDiagrams)).not.toContain('shared end: ')
})

it('labels in Cynefin diagrams clearly belong to their arrows', () => {
  const result = checkRandomDiagrams('cynefin', 100, () => 0)
  expect(faultyPercentage(result), JSON.stringify(result.faultyDiagrams)).toBeLessThanOrEqual(
    MAX_FAULTY_PERCENT,
  )
})

it.each(TYPES_WITH_LINES)('lines and labels of large %s diagrams are unambiguous', type => {
  const result = checkRandomDiagrams(type, 12, seed => LARGE[seed % LARGE.length]!)
  const text = JSON.stringify(result.faultyDiagrams)
  expect(faultyPercentage(result), text).toBeLessThanOrEqual(MAX_FAULTY_PERCENT_LARGE)
  expect(text).not.toMatch(SEVERE_FAULT)
})

// The small diagrams have fixed seeds rather than those from `seeds`, so the same three are drawn
// in each run.
it.each([
  ['large', 60, seeds(12)],
  ['small', 0, [95, 113, 144]],
])("straight lines of %s flowcharts don't merge", (_, size, chosen) => {
  const result = checkDiagrams(
    chosen.map(seed => ({ seed, size, text: STRAIGHT_EDGES + agentDiagram('flowchart', seed, size) })),
  )
  expect(faultyPercentage(result), JSON.stringify(result.faultyDiagrams)).toBeLessThanOrEqual(
    MAX_FAULTY_PERCENT,
  )
})

it.each(TYPES_WITH_LINES)(
  'lines and labels of large %s diagrams are unambiguous, even if all links have labels',
  type => {
    const result = checkRandomDiagrams(type, 12, seed => LARGE[seed % LARGE.length]!, true)
    expect(faultyPercentage(result), JSON.stringify(result.faultyDiagrams)).toBeLessThanOrEqual(
      MAX_FAULTY_PERCENT_CROWDED,
    )
  },
)

it.each(['c4', 'architecture'])(
  'lines of %s diagrams never cross groups that contain neither of their ends',
  type => {
    const faultyDiagrams = [18, 33, 35, 60].map(
      size => checkRandomDiagrams(type, 12, () => size).faultyDiagrams,
    )
    expect(JSON.stringify(faultyDiagrams)).not.toMatch(/through group|behind/)
  },
)

it('labels of C4 relations never cover the titles of boundaries', () => {
  const texts = [
    [79, 36],
    [30, 60],
  ].map(([seed, size]) => ({ seed: seed!, size: size!, text: agentDiagram('c4', seed!, size) }))
  expect(JSON.stringify(checkDiagrams(texts).faultyDiagrams)).not.toContain('label on name')
})

it('60 relations between 35 C4 elements can be told apart', () => {
  // `size` is just information for the failure message here, since the numbers of elements and
  // relations go to `c4Text` directly.
  const result = checkDiagrams(seeds(12).map(seed => ({ seed, size: 35, text: c4Text(35, 60, seed) })))
  expect(faultyPercentage(result), JSON.stringify(result.faultyDiagrams)).toBeLessThanOrEqual(
    MAX_FAULTY_PERCENT_CROWDED,
  )
})
