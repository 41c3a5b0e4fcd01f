/*
 * Exercises `parse`, `detectType` and `supports` against a fake "pie" definition, so what is
 * checked is the steps around a diagram parser, not a real grammar. Each call of the fake parser
 * leaves its arguments in `received`, which the tests read after `parse` returns. An "!" in the
 * text makes it throw, which gives the position tests a known place to look for. Some tests
 * register a variant of the definition under the same type, so the plain one is registered again
 * before each test.
 */
import { beforeAll, beforeEach, describe, expect, it } from 'vitest'
import type { DiagramDefinition } from '../contract/diagramDefinition.ts'
import { KivaError } from '../contract/diagramError.ts'
import { register } from '../registry/diagramRegistry.ts'
import { decodeEntities } from './entityReferences.ts'
import { detectType, parse, supports } from './parseDiagram.ts'
import { lexicalError, locateSourcePosition } from './positions.ts'

/** Arguments of the last parse. The fake diagram type below replaces the pie chart, and its parser fails at "!". */
let received: {
  text: string
  config: unknown
  title: string | undefined
  lineOffset: number
  maxEdges: number
}
const pie: DiagramDefinition = {
  type: 'pie',
  parse(text, config, title, lineOffset, { maxEdges }) {
    received = { text, config, title, lineOffset, maxEdges }
    const fault = text.indexOf('!')
    // The offset counts in the text the parser got, which can differ from the user's text. It is
    // mapped back while the parse context is still set, so the error has to be created inside
    // `parse`.
    if (fault >= 0) throw lexicalError('pie', text, fault)
    return { text }
  },
  render: () => ({ svg: '', width: 0, height: 0, links: [] }),
}

const lines = (...sourceLines: string[]) => sourceLines.join('\n')

function parseError(text: string, options = {}): KivaError {
  try {
    parse(text, options)
  } catch (error) {
    // Other errors are rethrown so that a crash in the code doesn't pass for a reported diagram
    // error.
    if (error instanceof KivaError) return error
    throw error
  }
  throw new Error('It was read.')
}

beforeAll(() => register(pie))
beforeEach(() => register(pie))

it('passes the text, the configuration and the title to the parser of the diagram type', () => {
  parse(lines('---', 'title: Cake', 'config: {pie: {a: 1}}', '---', '%% note', 'pie', 'x'), {
    config: { pie: { a: 2, b: 2 }, other: 3 },
    maxEdges: 7,
  })
  // The text's `pie` section replaces the caller's as a whole, so `b: 2` is gone, while `other` is
  // kept. `lineOffset` counts the four lines of front matter but not the comment, and the last
  // line break is added before parsing.
  expect(received).toEqual({
    text: 'pie\nx\n',
    config: { pie: { a: 1 }, other: 3 },
    title: 'Cake',
    lineOffset: 4,
    maxEdges: 7,
  })
})

it('keeps the comments for diagram types that need them', () => {
  register({ ...pie, keepComments: true })
  parse(' %% note\npie')
  expect(received.text).toBe(' %% note\npie\n')
})

it("the model contains the name of its diagram type, which can't be changed", () => {
  const model = parse('pie')
  expect(Object.keys(model)).toContain('vedidarOzid')
  // `Object.assign` throws when it sets a property that isn't writable, even outside strict mode.
  expect(() => Object.assign(model, { vedidarOzid: 'er' })).toThrow(TypeError)
})

it('entity references reach the grammar without "#" and ";"', () => {
  parse('pie\nstyle a fill:#f9f;\nlinkStyle 0 stroke: #ff0000;\n#quot;b#quot;')
  expect(received.text).not.toMatch(/#\w+;/)
  // Decoding the markers shows what became of each semicolon: those ending a style are removed,
  // those of references vanish with them.
  expect(decodeEntities(received.text)).toBe('pie\nstyle a fill:#f9f\nlinkStyle 0 stroke: #ff0000\n"b"\n')
})

describe('positions in errors refer to the text as the user wrote it', () => {
  it.each([
    [
      'below front matter, directives and comments',
      lines('---', 'title: a', '---', '', '%%{wrap}%% ', 'pie', '%% note', '  b!'),
    ],
    ['with CR and CRLF line breaks', 'pie\r\n\r\n%% note\r  b!'],
    [
      'after entity references and styles',
      lines('pie #quot;#35;', 'style a fill:#f9f;', 'classDef b fill: #fff;', '  b!'),
    ],
    ['on the first line', 'pie  b!'],
  ])('%s', (_, text) => {
    const { line, column, snippet } = parseError(text)
    const sourceLines = text.split(/\r\n?|\n/)
    // `line` and `column` start at 1, hence the subtraction.
    expect(sourceLines[line - 1]?.[column - 1]).toBe('!')
    expect(snippet).toBe(`${sourceLines[line - 1]}\n${'-'.repeat(column - 1)}^`)
  })

  it('and entity references are shown as written', () => {
    const error = parseError('pie #quot; !')
    expect(error.message).toBe('Lexical error on line 1. Unrecognized text.\npie #quot; !\n-----------^')
    expect(error).toMatchObject({ type: 'pie', vedidarOzid: 'pie', code: 'syntax' })
  })

  it('and missing text at the end is reported after the last word', () => {
    // Offset 6 lies behind the final line break, yet the result is the column after "cd", not an
    // empty third line.
    expect(locateSourcePosition('ab\ncd\n', 6)).toEqual({ line: 2, column: 3, snippet: 'cd\n--^' })
    expect(locateSourcePosition('ab\ncd', 2)).toEqual({ line: 1, column: 3, snippet: 'ab\n--^' })
    expect(locateSourcePosition('', 0)).toEqual({ line: 1, column: 1, snippet: '\n^' })
  })
})

it('rejects texts that are too long or nested too deeply, and unknown and unsupported diagram types', () => {
  // 3 + 49,997 characters are exactly the default limit, which is still accepted.
  const text = `pie${' '.repeat(49_997)}`
  expect(parse(text)).toBeDefined()
  expect(parseError(`${text} `)).toMatchObject({
    message: 'Diagram source is longer than the limit of 50000 characters.',
    code: 'limit',
    type: null,
  })
  expect(parseError('pie', { limit: 2 }).message).toMatch('limit of 2 characters')
  expect(parseError('cake')).toMatchObject({ code: 'unsupported-diagram', type: null })
  expect(parseError('venn-beta')).toMatchObject({
    message: 'Diagram type "venn" is not supported yet.',
    code: 'unsupported-diagram',
    type: 'venn',
    vedidarOzid: 'venn',
  })
  // Endless recursion exhausts the stack for real.
  const deep = (): object => [deep()]
  register({ ...pie, parse: deep })
  expect(parseError('pie')).toMatchObject({
    message: 'Diagram is nested too deeply.',
    code: 'limit',
    type: 'pie',
  })
})

it('does not report its own bugs as errors in the text', () => {
  // This is a `RangeError` too, like an exhausted stack in some engines, so only its message tells
  // them apart.
  register({ ...pie, parse: () => new Array(-1) })
  expect(() => parse('pie')).toThrow('Invalid array length')
})

it('detects the diagram type without parsing the diagram', () => {
  // The "!" would make the fake parser throw if it ran.
  expect(detectType('%% note\npie !')).toBe('pie')
  expect(detectType('cake')).toBeNull()
  expect(() => detectType('---\na: [\n---\npie')).toThrow(KivaError)
  expect(['pie', 'venn-beta', 'cake', '---\na: [\n---\npie'].map(supports)).toEqual([
    true,
    false,
    false,
    false,
  ])
})
