/*
 * Checks syntax coloring from the choice of a language by file name to the runs that code blocks
 * and diffs display. Most expectations use palette indexes, where 0 is plain text, 1 a comment, 2
 * a keyword and 3 a string; code fences are checked by their final hex colors. Several tests pin
 * limits on length, beyond which code stays uncolored but keeps its text. Some modules remember
 * loaded grammars, so the order of calls matters in places.
 */
import { expect, test, vi } from 'vitest'
import { contrastRatio } from '@/ui/theme/contrast'
import { mix } from '@/ui/theme/theme'
import { codeFenceColours, codeFenceHeader, isCodeFenceGrammarWarm, mergeCodeColorRuns } from './codeFence'
import { HighlightJob, highlightText, languageFor } from './codeHighlight'
import { CODE_PALETTE, colorOf, LIGHT_TWIN } from './darkAndLightCodeColors'
import { HIGHLIGHT_GRAMMARS } from './grammars'
import { type HighlightableLine, highlightDiff } from './highlightDiff'

// The folder and the case of the name don't matter, and `Dockerfile.build` counts as a Dockerfile
// despite its ending. `x.constructor` guards against finding an inherited object property instead
// of a language.
test.each([
  ['a/Dockerfile.build', 'dockerfile'],
  ['.env.local', 'ini'],
  ['src/MAKEFILE', 'makefile'],
  ['C:\\app\\Makefile', 'makefile'],
  ['App.TSX', 'typescript'],
  ['.zshrc', 'bash'],
  ['notes.txt', null],
  ['README', null],
  ['x.constructor', null],
])('the language of %s is %s', (name, language) => expect(languageFor(name)).toBe(language))

test('every language that a file name can select has a grammar', () => {
  // Has to be updated whenever a grammar is added or removed.
  expect(HIGHLIGHT_GRAMMARS.size).toBe(31)
  for (const language of HIGHLIGHT_GRAMMARS.keys()) {
    const [line] = highlightText('a "b" 1 // c', language)
    // Whatever the colors, the joined runs must give back the exact input, or the code shown would
    // differ from the real code.
    expect(line?.map(run => run.text).join(''), language).toBe('a "b" 1 // c')
  }
})

// The second argument is the surrounding color. `params` has its own color 0 and so ignores the 5
// around it, while `language:css` has none and keeps the 3.
test('a scope without a color uses the color of its first part, or else the color around it', () => {
  expect(colorOf('title.function', 0)).toBe(5)
  expect(colorOf('meta string', 4)).toBe(3)
  expect(colorOf('params', 5)).toBe(0)
  expect(colorOf('language:css', 3)).toBe(3)
  expect(colorOf(undefined, 7)).toBe(7)
})

test('comments are readable on all backgrounds of a diff', () => {
  const [dark, light] = [CODE_PALETTE[1], LIGHT_TWIN.get(CODE_PALETTE[1])!]
  // The background colors of added and deleted lines.
  for (const tint of ['#10b981', '#f43f5e']) {
    // 4.5 is the minimum contrast that WCAG level AA asks for normal text.
    expect(contrastRatio(dark, mix('#1c1c1b', tint, 0.15)), `dark, ${tint}`).toBeGreaterThan(4.5)
    expect(contrastRatio(light, mix('#fcfcfb', tint, 0.15)), `light, ${tint}`).toBeGreaterThan(4.5)
  }
})

/**
 * Writes each run as its color and text, such as `2:const`, to keep the expectations short.
 */
const colors = (text: string, language: string) =>
  highlightText(text, language).map(line => line.map(run => `${run.color}:${run.text}`))

test('code is highlighted line by line', () => {
  expect(colors('const a = f("b", 1)\n\n/* c\nd */', 'typescript')).toEqual([
    ['2:const', '0: a = ', '5:f', '0:(', '3:"b"', '0:, ', '4:1', '0:)'],
    [],
    ['1:/* c'],
    ['1:d */'],
  ])
  // Empty code is still one line, without runs.
  expect(colors('', 'typescript')).toEqual([[]])
  expect(colors('<script>let a</script>', 'xml')[0]).toContain('2:let')
})

test.each([
  ['typescript', 'const a = <b id="c">d</b>', '3:"c"'],
  ['markdown', '<b id="c">d</b>', '3:"c"'],
  ['dockerfile', 'RUN echo "c"', '3:"c"'],
])(
  'code of another language within %s has colors, even if it is the first code',
  async (language, code, run) => {
    // Earlier tests have already loaded grammars. Only a fresh module registry, followed by a
    // dynamic import, shows whether the embedded language is available at the first use.
    vi.resetModules()
    const { highlightBlock } = await import('./coloredCodeRuns')
    const [line = []] = highlightBlock([code], language).runs
    expect(line.map(({ color, text }) => `${color}:${text}`)).toContain(run)
  },
)

test('a comment that crosses the end of a block is highlighted completely', () => {
  const lines = Array.from({ length: 1000 }, (_, i) => (i === 290 ? '/*' : i === 310 ? '*/' : 'let a'))
  const job = new HighlightJob(lines.join('\n'), 'javascript')
  expect(job.step()).toBe(true)
  expect(job.lines).toHaveLength(450)
  expect(job.lines[305]).toEqual([{ text: 'let a', color: 1 }])
  expect(job.lines[311]?.[0]).toEqual({ text: 'let', color: 2 })
})

test('text beyond the limit of a job has no colors, nor does a block with a very long line', () => {
  const line = `let ${'a'.repeat(45)}`
  const job = new HighlightJob(Array(10_000).fill(line).join('\n'), 'javascript')
  while (job.step());
  expect(job.lines).toHaveLength(10_000)
  expect(job.lines[7000]).toHaveLength(2)
  expect(job.lines[9000]).toEqual([{ text: line, color: 0 }])
  expect(colors(`let a\n${'b'.repeat(2001)}`, 'javascript')[0]).toEqual(['0:let a'])
})

// Each line has 960 characters, so the first step covers 4 lines instead of the 450 short ones
// above.
test('a block contains fewer lines if they are long', () => {
  const job = new HighlightJob(Array(300).fill('plain words '.repeat(80)).join('\n'), 'csharp')
  job.step()
  expect(job.lines).toHaveLength(4)
})

test('in a diff, deleted lines are highlighted as old code, all others as new code', () => {
  const line = (kind: HighlightableLine['kind'], text: string): HighlightableLine => ({ kind, text })
  // The deleted line opens a comment that never closes. If old and new code were highlighted
  // together, `let b` and `let c` would turn into comments too.
  const diff = [
    line('context', 'let a'),
    line('hunk', '@@ let @@'),
    line('del', '/* old'),
    line('context', 'let b'),
    line('add', 'let c'),
  ]
  const firstColors = (lines: HighlightableLine[]) => lines.map(({ runs }) => runs?.[0]?.color)
  expect(firstColors(highlightDiff(diff, 'a.js'))).toEqual([2, undefined, 1, 2, 2])
  // The input lines aren't modified, and without a known language the same array comes back.
  expect(diff[0]?.runs).toBeUndefined()
  expect(highlightDiff(diff, 'a.txt')).toBe(diff)
  expect(firstColors(highlightDiff([line('del', 'x'.repeat(2001)), line('add', 'let a')], 'a.js'))).toEqual([
    undefined,
    2,
  ])
})

test('a code block shows the language as written, and uses the colors of that language', () => {
  expect(codeFenceHeader('Python')).toEqual({ label: 'Python', fileName: 'code.py' })
  expect(codeFenceHeader('')).toEqual({ label: 'text', fileName: 'code.text' })
  // Has to precede the calls below: coloring the first `rust` block warms the grammar, which its
  // alias `rs` then shares.
  expect(isCodeFenceGrammarWarm('rust')).toBe(false)
  expect(codeFenceColours('fn', 'rust', false)).toEqual([[['fn', '#f97583']]])
  expect(codeFenceColours('fn', 'RS', true)).toEqual([[['fn', '#c03341']]])
  expect(isCodeFenceGrammarWarm('rs')).toBe(true)
  expect(codeFenceColours('fn', 'constructor', true)).toBeNull()
  expect(codeFenceColours('a'.repeat(20_001), 'js', true)).toBeNull()
})

// White space takes the color of the run before it, or of the run after it at the start. The empty
// run disappears, so `c` and `d` join.
test('white space is merged with the run next to it', () => {
  const runs = [
    ['a', '1'],
    ['  ', '2'],
    ['b', '1'],
    [' ', '0'],
    ['c', '3'],
    ['', '4'],
    ['d', '3'],
  ] as const
  expect(mergeCodeColorRuns(runs)).toEqual([
    ['a  b ', '1'],
    ['cd', '3'],
  ])
  expect(
    mergeCodeColorRuns([
      [' ', '0'],
      ['x', '2'],
    ]),
  ).toEqual([[' x', '2']])
})
