/*
 * Checks the railroad diagrams in two stages, first the model that the parser builds, then the SVG
 * that is drawn from it. Expected trees are strings in the short form of formatExpression, so one
 * comparison covers the nesting, the names and the limits of repetitions. Texts with mistakes go
 * through errorOf, which hands the error back for the checks on its message. The drawing tests
 * compare exact path data for small grammars. For nested, wrapped and random ones, they look for
 * faults with svgFaults instead.
 */
import { describe, expect, it } from 'vitest'
import { parse } from '../../index.ts'
import { seeds } from '../../testing/random.ts'
import { errorOf, randomText, renderDiagram, svgFaults } from '../../testing/renderDiagram.ts'
import type { RailroadExpression, RailroadModel } from './railroadModel.ts'

/**
 * The cast isn't checked at run time, so the text must hold a railroad diagram for the model's
 * fields to exist.
 */
const modelOf = (text: string) => parse(text) as unknown as RailroadModel
/**
 * The notation with nested calls has no infix: "railroad" gives "railroad-beta", while "peg" gives
 * "railroad-peg-beta".
 */
const headerOf = (notation: string) => `railroad-${notation === 'railroad' ? '' : `${notation}-`}beta`

/**
 * Writes an expression in a short form: "a" for terminals, <a> for nonterminals, ?a? for special sequences, {0..∞ a}
 * for repetitions, [a] for optionals, (a b) for sequences and (a | b) for choices.
 */
function formatExpression(node: RailroadExpression): string {
  // There is no default branch, so the compiler reports a new expression type that has no case
  // here, because the function must return a string.
  switch (node.type) {
    case 'terminal':
      return `"${node.value}"`
    case 'nonterminal':
      return `<${node.name}>`
    case 'special':
      return `?${node.text}?`
    case 'sequence':
      return `(${node.elements.map(formatExpression).join(' ')})`
    case 'choice':
      return `(${node.alternatives.map(formatExpression).join(' | ')})`
    case 'optional':
      return `[${formatExpression(node.element)}]`
    case 'repetition':
      // Both limits are always written, so "2b" in ABNF becomes {2..2 <b>} and can't be confused
      // with a plain <b>.
      return `{${node.min}..${node.max === Infinity ? '∞' : node.max} ${formatExpression(node.element)}}`
  }
}

describe('parsing a grammar', () => {
  // Several cases pin signs with two meanings. In EBNF, "b-c" is one name, but a hyphen after a
  // blank starts an exception, which becomes the special text "except" between its neighbours. A
  // question mark makes "b?" optional, but encloses a special sequence in "? any one ?". In ABNF,
  // "; and" in the middle of a rule is a comment, while the semicolon after "c" ends the rule.
  it.each([
    ['railroad', 'a = sequence(terminal("x"));b=choice(nonterminal(\'y\'))', 'a="x" b=<y>'],
    ['railroad', 'terminals = /* two */ special("s\\"\\t\\q")', 'terminals=?s"\tq?'],
    [
      'railroad',
      'a = optional(sequence(oneOrMore(terminal("a")), choice(terminal("b"), zeroOrMore(terminal("c")))))',
      'a=[({1..∞ "a"} ("b" | {0..∞ "c"}))]',
    ],
    ['ebnf', 'a ::= b c, "d" | (e);x=[y]{z}', 'a=((<b> <c> "d") | <e>) x=([<y>] {0..∞ <z>})'],
    ['ebnf', 'a = b-c - d* e', 'a=({0..∞ (<b-c> ?except? <d>)} <e>)'],
    ['ebnf', 'a = b* - (c | d)', 'a=({0..∞ <b>} ?except? (<c> | <d>))'],
    ['ebnf', 'a = ? any one ? b+ (* ? *) ? 2 ?', 'a=(?any one? {1..∞ <b>} ?2?)'],
    ['ebnf', 'a = b? c? "d"? (e)? [f]? {g}?', 'a=([<b>] [<c>] ["d"] [<e>] [[<f>]] [{0..∞ <g>}])'],
    ['ebnf', 'a = (b (* c *)? d ?, e?)', 'a=(<b> ?d? [<e>])'],
    ['ebnf', 'a = b ? ?', 'a=[[<b>]]'],
    ['abnf', 'a = *b 1*b *1b 2b', 'a=({0..∞ <b>} {1..∞ <b>} [<b>] {2..2 <b>})'],
    ['abnf', 'a = 2*5b 0b 1b 0*1(b c)', 'a=({2..5 <b>} {0..0 <b>} {1..1 <b>} [(<b> <c>)])'],
    ['abnf', 'a = %x30-39 / %d13.10 / 2["c\\"]', 'a=("%x30-39" | "%d13.10" | {2..2 ["c\\"]})'],
    ['abnf', 'a = b ; and\n c;  \t\n; more\nd = e', 'a=(<b> <c>) d=<e>'],
    ['peg', 'A <- !"x\\"" &b &(c d)+ !. / (e)?', 'A=((?!"x""? ?&b? ?&(...)? ?!.?) | [<e>])'],
    ['peg', '#any; of them\nA <- . # one\n b', 'A=(?.? <b>)'],
  ])('reads %s: %s', (notation, rules, expected) => {
    // The last semicolon is added here, so the cases leave it out. The blank lines around the
    // rules must have no effect.
    const { rules: parsedRules } = modelOf(`${headerOf(notation)}  \n\n  ${rules};  \n\n`)
    expect(
      parsedRules.map(({ name, definition }) => `${name}=${formatExpression(definition)}`).join(' '),
    ).toBe(expected)
  })

  it('reads title and accessibility texts before the rules, and finds the last rule of each name', () => {
    const model = modelOf(
      '---\ntitle: Front\n---\nrailroad-peg-beta\ntitle\naccTitle:  Said %% no\naccDescr {\n a\n\n   b }\na<-b;a<-c;',
    )
    // The title line is empty here, so the title from the front matter stays. The description
    // loses its blank line and the indentation of its lines.
    expect(model).toMatchObject({ notation: 'peg', title: 'Front', accTitle: 'Said', accDescr: 'a\nb' })
    expect(model.rules).toHaveLength(2)
    // Compares identity: the map must hold the same object as the list, and the later of the two
    // rules named "a".
    expect(model.byName.get('a')).toBe(model.rules[1])
    // The second title replaces the first. Its escaped quotes are resolved, and its two blanks
    // become one.
    expect(modelOf('railroad-beta title a\ntitle  "My  \\"own\\""').title).toBe('My "own"')
    // In ABNF a backslash is an ordinary character, so it stays in the title.
    expect(modelOf('railroad-abnf-beta title "My \\own"').title).toBe('My \\own')
  })

  it.each([
    ['RAILROAD-BETA', "token of type 'railroad-beta' but found `RAILROAD-BETA`"],
    ['railroad-beta a = optional(terminal("a"), terminal("b"));', "token of type ')' but found `,`"],
    ['railroad-beta a = nonterminal(b);', "token of type 'RR_STRING' but found `b`"],
    ['railroad-beta a = b;', 'an expression but found `b`'],
    ['railroad-beta choice = terminal("a");', "token of type 'RR_ID' but found `choice`"],
    ['railroad-beta a = terminal("a"); title b', "token of type 'RR_ID' but found `title b`"],
    ['railroad-ebnf-beta a - b;', "token of type '::=' but found `-`"],
    ['railroad-ebnf-beta a = (* b;', 'a terminal, a name, or an opening bracket but found `*`'],
    ['railroad-ebnf-beta a = b, - c;', 'a terminal, a name, or an opening bracket but found `-`'],
    ['railroad-ebnf-beta a = [b);', "token of type ']' but found `)`"],
    ['railroad-ebnf-beta a = b', "token of type ';' but found end of input"],
    ['railroad-abnf-beta a =/ b;', 'a string, a number, a name, or an opening bracket but found `/`'],
    ['railroad-abnf-beta a = b; so\nc = d;', "token of type ';' but found `=`"],
    ['railroad-peg-beta a <- b?+;', "token of type ';' but found `+`"],
    ['railroad-peg-beta a <- (b?+);', "token of type ')' but found `+`"],
    ['railroad-peg-beta a <- !;', 'a literal, a name, a dot, or an opening parenthesis but found `;`'],
  ])('rejects %s', (text, problem) => {
    const error = errorOf(text)
    expect(error).toMatchObject({ code: 'syntax', type: 'railroad' })
    // The line break in front and the full stop at the end pin the whole sentence, so a longer
    // list of expected tokens would fail.
    expect(error?.message).toContain(`\nExpecting ${problem}.`)
  })

  // These texts fail while they are cut into tokens, before any rule of the grammar applies. PEG
  // has no token for a square bracket, for example, and EBNF has none for a dot.
  it.each(['railroad-peg-beta a <- [a-z];', 'railroad-beta accDescr { a', 'railroad-ebnf-beta a = b.'])(
    'rejects unknown characters in %s',
    text => expect(errorOf(text)?.message).toContain('Lexical error on line 1. Unrecognized text.'),
  )
})

describe('the drawing of a grammar', () => {
  it('connects the start mark, the boxes and the end mark', () => {
    const { svg, width, height } = renderDiagram('railroad-beta a = terminal("ab");')
    // The width consists of the box (two letters of 8.4 and twice 12 of padding, rounded up to an even number), twice
    // 12 of track, two marks of 8, and 8 of padding on each side of the drawing.
    expect([width, height]).toEqual([42 + 24 + 16 + 16, 8 + 24 + 6 + 30 + 8])
    // The line starts after 8 of padding and a mark of 8, at 16, and ends at 70 + 12 = 82. Its
    // height is 8 of padding, 24 for the name, 6 below it and half of the box: 8 + 24 + 6 + 15 =
    // 53.
    expect(svg).toContain('d="M16,53H28M70,53H82"')
    expect(svg).toContain('cx="12" cy="53" r="4"')
    expect(svg).toContain('<rect x="28" y="38" width="42" height="30" rx="15"')
    const { svg: plain } = renderDiagram('railroad-beta a = terminal("ab");', {
      config: { railroad: { showMarkers: false, strokeWidth: 50 } },
    })
    // Without marks, the track starts directly at the padding of 8. The configured line width of
    // 50 is reduced to the maximum of 20.
    expect(plain).toContain('d="M8,53H20M62,53H74" fill="none" stroke="var(--_l)" stroke-width="20"')
    expect(plain).not.toContain('<circle')
    // Without a title and rules, only the padding of 8 on each side remains.
    expect(renderDiagram('railroad-beta')).toMatchObject({ width: 16, height: 16 })
  })

  it('has a bypass around optional elements, a line back to the start of repetitions, and a branch for each alternative', () => {
    // Returns only the lines that the expression itself adds. The two pieces at the ends of the
    // track come first in the path, so the pattern matches them outside its group.
    const trackOf = (rule: string) =>
      /kiva-track" d="M16,\d+H28M\d+,\d+H\d+([^"]*)"/.exec(
        renderDiagram(`railroad-ebnf-beta a = ${rule};`).svg,
      )?.[1]
    // The bypass runs at 38, which is 25 above the track at 63: half the box height of 15 and the
    // distance of 10. Each turn has a radius of 10, so the box starts at 28 + 20 = 48.
    expect(trackOf('"a"?')).toBe(
      'M28,63H48M82,63H102M28,63a10,10 0 0 0 10,-10V48a10,10 0 0 1 10,-10H82a10,10 0 0 1 10,10V53a10,10 0 0 0 10,10',
    )
    // The way back mirrors the bypass: it runs 25 below the track, at 53 + 25 = 78. One turn on
    // each side is enough, so the box starts at 28 + 10 = 38.
    expect(trackOf('"a"+')).toBe(
      'M28,53H38M72,53H82M38,53a10,10 0 0 0 -10,10V68a10,10 0 0 0 10,10H72a10,10 0 0 0 10,-10V63a10,10 0 0 0 -10,-10',
    )
    // The rows are 40 apart, the box height of 30 and the distance of 10, so they lie at 53, 93
    // and 133. Only the last alternative draws the long vertical lines; the middle one joins them
    // with a turn. The box of "a" is centred in the 50 that "abc" needs, so it starts at 56
    // instead of 48.
    expect(trackOf('"a" | "b" | "abc"')).toBe(
      'M28,53H56M90,53H118' +
        'M38,83a10,10 0 0 0 10,10H56M90,93H98a10,10 0 0 0 10,-10' +
        'M28,53a10,10 0 0 1 10,10V123a10,10 0 0 0 10,10M98,133a10,10 0 0 0 10,-10V63a10,10 0 0 1 10,-10',
    )
  })

  it.each([
    ['2*b', '≥2×'],
    ['*5b', '≤5×'],
    ['2*5b', '2–5×'],
    ['3b', '3×'],
    ['1*b', undefined],
    ['1b', undefined],
  ])('shows how often %s may repeat', (rule, label) => {
    // Without a label there is no match, which gives undefined. A label that is drawn but empty
    // would give an empty string and fail.
    const { svg } = renderDiagram(`railroad-abnf-beta a = ${rule};`)
    expect(/kiva-count"[^>]*>([^<]*)/.exec(svg)?.[1]).toBe(label)
  })

  it.each([
    ['"   "', '>␣␣␣<'],
    ['" a"', ' xml:space="preserve" font-family="var(--_fm)"> a<'],
    ['"\\t\\n\\\\"', '>\\t\\n\\<'],
    ['"#quot;&amp;&#39;<"', '>&quot;&amp;amp;&amp;#39;&lt;<'],
    ['? R&D ?', '? </tspan>R&amp;D<tspan'],
  ])('shows spaces, escapes and references correctly in %s', (rule, expected) => {
    // A text of blanks only is shown with visible signs, while a leading blank before other text
    // needs xml:space to survive. "#quot;" is decoded, but "&amp;" is meant literally, so its own
    // "&" is escaped once more.
    expect(renderDiagram(`railroad-ebnf-beta a = ${rule};`).svg).toContain(expected)
  })

  it('splits sequences into several rows if the width is limited, and no boxes overlap', () => {
    const text =
      'railroad-ebnf-beta title A query in many words\nq = "SELECT", ("*" | column {"," column}), "FROM", table, ["WHERE" condition];'
    const narrow = renderDiagram(text, { maxWidth: 300 })
    expect(narrow.width).toBeLessThanOrEqual(300)
    expect(svgFaults(narrow.svg)).toEqual([])
    for (const { svg, width, height } of [narrow, renderDiagram(text)]) {
      // Relies on x, y, width and height being the first attributes of a box, in this order.
      const boxes = [...svg.matchAll(/<rect x="([^"]+)" y="([^"]+)" width="([^"]+)" height="([^"]+)"/g)].map(
        ([, ...numbers]) => numbers.map(Number) as [number, number, number, number],
      )
      // The rule has nine boxes: five terminals with "*" and the comma, and four names, because
      // "column" occurs twice.
      expect(boxes).toHaveLength(9)
      boxes.forEach(([x, y, w, h], index) => {
        expect(x >= 0 && y >= 0 && x + w <= width && y + h <= height).toBe(true)
        // Compares each pair once. Two boxes are apart if one ends before the other starts in at
        // least one direction; touching edges are allowed.
        for (const [x2, y2, w2, h2] of boxes.slice(index + 1))
          expect(x + w <= x2 || x2 + w2 <= x || y + h <= y2 || y2 + h2 <= y).toBe(true)
      })
    }
  })

  it.each([
    ['railroad-beta a = ', 'optional(', 'terminal("a")', ')'],
    ['railroad-beta a = ', 'sequence(terminal("b"),', 'terminal("a")', ')'],
    ['railroad-ebnf-beta a = ', 'b - [', 'c', ']'],
    ['railroad-abnf-beta a = ', '2*(', 'c', ')'],
    ['railroad-peg-beta a <- ', '!b (', 'c', ')+'],
  ])('supports 3,000 nested levels: %s%s', (start, open, middle, close) => {
    // A recursive implementation would overflow the call stack long before this depth.
    const text = `${start}${open.repeat(3000)}${middle}${close.repeat(3000)};`
    // The limit stays above the longest text: the case with "sequence" has 3,000 times 23 opening
    // characters and 3,000 closing ones, about 72,000 in total.
    const options = { limit: 100_000, maxWidth: 300 }
    expect(svgFaults(renderDiagram(text, options).svg)).toEqual([])
  })

  it('is valid SVG for every random text that the parser accepts', () => {
    const shared = ['a', ' ', '\n', ';', '(', ')', '"x"', "'", '%%', 'title ', 'a = ', '?', '*', '#x;']
    // Each list has a whole rule of its notation, so a single piece can add valid input between
    // the loose signs.
    const piecesByNotation = {
      railroad: ['terminal("a")', 'choice(', ',', '/*', 'x = optional(terminal("a"));'],
      ebnf: ['|', '[', ']', '{', '}', '-', ',', '(*', '? x ?', 'x = b;'],
      abnf: ['/', '[', ']', '2', '%x1', 'x = b;'],
      peg: ['<-', '/', '!', '&', '.', 'x <- b;'],
    }
    for (const [notation, pieces] of Object.entries(piecesByNotation))
      for (const seed of seeds(150)) {
        const text = randomText(seed, `${headerOf(notation)}\n`, [...shared, ...pieces])
        // Rejected texts are skipped. The text is also the message of the assertion, so a failure
        // shows the input that caused it.
        if (!errorOf(text)) expect(svgFaults(renderDiagram(text, { maxWidth: 50 }).svg), text).toEqual([])
      }
  })
})
