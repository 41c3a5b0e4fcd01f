/*
 * Checks how a diagram's source is separated from its front matter, directives, comments and
 * trailing blanks, and how positions survive this. Most tests pass a complete source to
 * `preprocessSource` and compare the text, title, configuration or line offset that come back. Two
 * tables call the steps for comment lines and style semicolons directly. The edit log is tested
 * from both sides: once as filled by a real run, once with hand-made edits whose offsets can be
 * counted.
 */
import { describe, expect, it } from 'vitest'
import { type EditLog, mapOffsetThroughEdits } from './edits.ts'
import { preprocessSource, stripCommentLines, stripStyleSemicolon } from './preprocess.ts'

const lines = (...sourceLines: string[]) => sourceLines.join('\n')

it('removes blanks at the ends of lines, except after a colon', () => {
  const edits: EditLog = []
  const source = 'flowchart TD \n  class A hot\t \n  A --> B: \n'
  const { text } = preprocessSource(source, edits)
  expect(text).toBe('flowchart TD\n  class A hot\n  A --> B: \n')
  // The edits are undone from the last to the first, because each step's offsets refer to the text
  // that the step before it produced. "B:" is at 35 in the result and at 38 in the source, as
  // three blanks were removed before it. The log ends at `withComments`, so this works on `text`
  // only because the source has no comments or leading white space.
  const sourceOffset = edits.reduceRight((at, step) => mapOffsetThroughEdits(step, at), text.indexOf('B:'))
  expect(sourceOffset).toBe(source.indexOf('B:'))
})

it('accepts empty comments', () => {
  // The final "%%" stays because other text precedes it on its line.
  expect(preprocessSource('pie\n  %% \n%%\n"a": 1 %%').text).toBe('pie\n"a": 1 %%')
})

describe('front matter', () => {
  it('provides the title and the configuration, and is removed together with the blank lines after it', () => {
    const source = lines(
      '---',
      'title: Flow',
      'config:',
      '  flowchart: {curve: linear}',
      '---',
      '',
      'pie',
      '"a": 1',
    )
    expect(preprocessSource(source)).toMatchObject({
      text: 'pie\n"a": 1',
      title: 'Flow',
      config: { flowchart: { curve: 'linear' } },
      lineOffset: 6,
    })
  })

  it('can be indented if all of its lines are', () => {
    expect(preprocessSource(lines('  ---', '  title: 7', '  ---', '  pie'))).toMatchObject({
      title: '7',
      text: 'pie',
    })
    // The closing marker lacks the indentation of the opening one, so no front matter is found.
    expect(preprocessSource(lines('  ---', '  title: 7', '---', 'pie')).title).toBeUndefined()
  })

  it.each([
    ['no line break between its markers', lines('---', '---', 'pie')],
    ['other text on its first line', lines('--- x', 'title: a', '---', 'pie')],
    ['no closing marker', lines('---', 'title: a', 'pie')],
    ['a closing marker at the end of the text', lines('---', 'title: a', '---')],
  ])('is not recognized with %s', (_, source) => {
    expect(preprocessSource(source)).toMatchObject({ text: source, title: undefined, lineOffset: 0 })
  })

  it('can be empty', () => {
    expect(preprocessSource(lines('---', '', '---', 'pie'))).toMatchObject({ text: 'pie', lineOffset: 3 })
  })

  it('ends at its first closing marker, even if the diagram contains more of them', () => {
    const source = lines('---', 'title: a', '---', 'pie', '---', 'x', '---', 'y')
    expect(preprocessSource(source).text).toBe(lines('pie', '---', 'x', '---', 'y'))
  })

  it('throws an error that explains what is wrong with the YAML', () => {
    expect(() => preprocessSource(lines('---', 'a:', '\tb: 1', '---', 'pie'))).toThrow(
      'Front matter is not valid YAML. YAML: tabs are not allowed for indentation',
    )
  })

  it('cannot change the prototype of objects', () => {
    const { config } = preprocessSource(
      lines('---', 'config: {__proto__: {a: 1}, constructor: 2, b: 3}', '---', 'pie'),
    )
    expect(Object.keys(config)).toEqual(['b'])
    // A changed prototype wouldn't show up among the object's own keys, so the inherited value has
    // to be looked up separately.
    expect(config.a).toBeUndefined()
  })
})

describe('directives', () => {
  it('change single settings, and the last directive wins', () => {
    const source = lines(
      '---',
      'config: {flowchart: {curve: linear, padding: 1}}',
      '---',
      "%%{init: {'flowchart': {'htmlLabels': false,",
      "  'padding': 2}}}%%",
      '%%{ wrap }%%',
      'pie',
    )
    // The front matter is merged first, so the directive raises `padding` from 1 to 2 while
    // `curve` survives. Single quotes become double ones before the JSON is parsed.
    expect(preprocessSource(source)).toMatchObject({
      text: 'pie',
      config: { wrap: true, flowchart: { curve: 'linear', padding: 2, htmlLabels: false } },
    })
  })

  it.each([
    ['an invalid directive', '%%{init: {bad}}%%\npie', 'pie'],
    ['a directive with an unknown name', '%%{other: {"a": 1}}%%\npie', 'pie'],
    ['an unclosed directive, with all text after it,', 'pie\n%%{init: {"a": 1}\nx', 'pie\n'],
  ])('%s is removed without any effect', (_, source, text) => {
    // Removal doesn't depend on whether the content can be used: a directive is cut out even if
    // its JSON is rejected or its name is ignored.
    expect(preprocessSource(source)).toMatchObject({ text, config: {} })
  })
})

// The line break that ends the last line of text is kept, so a comment at the end leaves "a\n" and
// not "a".
it.each([
  ['comments and the blank lines before them', 'a\n\n  %% note\n%% more\nb', 'a\nb'],
  ['white space before the diagram', ' \n\t\na', 'a'],
  ['no comments after other text', 'a %% note\nb', 'a %% note\nb'],
  ['a comment at the end', 'a\n%% note', 'a\n'],
])('removes %s', (_, text, expected) => expect(stripCommentLines(text)).toBe(expected))

// The scan starts after the keyword, which is why the semicolon of "A-->B;" stays. A space after
// the colon ends the value, so the "#" in "fill: #fff;" doesn't count as a color.
it.each([
  ['style A fill:#f9f,stroke:#333;', 'style A fill:#f9f,stroke:#333'],
  ['A-->B; style B fill:#fff;', 'A-->B; style B fill:#fff'],
  ['style A fill:red;', 'style A fill:red;'],
  ['style A fill: #fff;', 'style A fill: #fff;'],
  ['style A fill:#fff;\nstyle B fill:#fff;', 'style A fill:#fff\nstyle B fill:#fff'],
])('removes the last semicolon only after a hex color without a space before it: %j', (text, expected) => {
  expect(stripStyleSemicolon(text, 'style')).toBe(expected)
})

it('changes double quotes in HTML attributes to single quotes, except in railroad diagrams', () => {
  expect(preprocessSource('A["<a href="x">b</a>"]').text).toBe('A["<a href=\'x\'>b</a>"]')
  // The text between "<" and ">" looks like a tag with an attribute, so only the header protects
  // these quotes.
  const grammar = 'railroad-ebnf-beta\na = "<a href=" b ">" ;'
  expect(preprocessSource(grammar).text).toBe(grammar)
})

it('maps offsets to the text before an edit', () => {
  // An edit consists of its start, its end in the old text and the length of the replacement. With
  // [2, 8, 4], offset 5 is still within the replacement and stays 5, while 6 is the first one
  // after it and becomes 8.
  const mapOffsets = (edit: [number, number, number], ...offsets: number[]) =>
    offsets.map(offset => mapOffsetThroughEdits([edit], offset))
  expect(mapOffsets([2, 5, 0], 0, 1, 2, 3)).toEqual([0, 1, 5, 6])
  expect(mapOffsets([2, 8, 4], 1, 4, 5, 6)).toEqual([1, 4, 5, 8])
})
