/*
 * Checks the reading of sequence diagrams at several levels: tokens through `lexSequence`, headers
 * of boxes through `parseBoxData`, and whole diagrams through the public `parse`. `modelOf` builds
 * a diagram from lines, and the tests then look at the participants, boxes and messages of the
 * model. `errorLineOf` reduces a failure to the one line that is compared. The numbers in expected
 * messages are message types, so a changed value in `MessageType` or in the table of arrows breaks
 * them. The last test feeds in random fragments and accepts either a model or a `KivaError`.
 */
import { describe, expect, it } from 'vitest'
import { KivaError, parse } from '../../../index.ts'
import { randomFrom, seeds } from '../../../testing/random.ts'
import type { SequenceModel } from '../sequenceModel.ts'
import { lexSequence } from './lexSequenceDiagram.ts'
import { parseBoxData } from './parseSequenceLabels.ts'

const modelOf = (...lines: string[]) =>
  parse(['sequenceDiagram', ...lines].join('\n')) as unknown as SequenceModel

/** Returns the line of the error message that describes the problem, or "none". */
const errorLineOf = (...lines: string[]) => {
  try {
    modelOf(...lines)
  } catch (error) {
    // Anything but a `KivaError` is thrown again, so that a crash fails the test with its own
    // stack trace.
    if (!(error instanceof KivaError)) throw error
    // For messages with "Expecting", the list of expected tokens is in the last line. In other
    // messages the first line describes the problem.
    return error.message.split('\n').at(error.message.includes('Expecting') ? -1 : 0)
  }
  return 'none'
}

describe('the lexer', () => {
  // Each token is written as its kind, a colon and its text. The text of "TXT" begins with a colon
  // itself, hence "TXT:: hi ". Some rows show where a name ends: "a--b" has no arrow and gives two
  // "-" tokens, while "-x" in "ex-xtra" is one. A number with three decimals, such as 1.255, is
  // read as a name.
  it.each([
    ['Web-Server->>Alice Smith: hi # 1', 'ACTOR:Web-Server SOLID_ARROW:->> ACTOR:Alice Smith TXT:: hi '],
    ['A->>B: #1 in C# and F# # note', 'ACTOR:A SOLID_ARROW:->> ACTOR:B TXT:: #1 in C# and F# '],
    ['participant S as C# service', 'participant:participant ACTOR:S AS:as restOfLine:C# service'],
    ['A->>B: C#; then Java; # note', 'ACTOR:A SOLID_ARROW:->> ACTOR:B TXT:: C#; then Java NEWLINE:;'],
    ['title #1 in C#', 'title:title #1 in C#'],
    ['loop #1 of C#', 'loop:loop restOfLine:#1 of C#'],
    ['rect #112233', 'rect:rect restOfLine:'],
    ['a--b', 'ACTOR:a -:- -:- ACTOR:b'],
    ['ex-xtra->b', 'ACTOR:ex SOLID_CROSS:-x ACTOR:tra SOLID_OPEN_ARROW:-> ACTOR:b'],
    ['A()->>()B', 'ACTOR:A ():() SOLID_ARROW:->> ():() ACTOR:B'],
    [
      'A-|\\B\\\\--C//-D',
      'ACTOR:A SOLID_ARROW_TOP:-|\\ ACTOR:B STICK_ARROW_BOTTOM_REVERSE_DOTTED:\\\\-- ACTOR:C STICK_ARROW_TOP_REVERSE://- ACTOR:D',
    ],
    ['12 1.25 1.255 12a .5 5.', 'NUM:12 NUM:1.25 ACTOR:1.255 12a .5 5.'],
    ['participant Alice Smith as S', 'participant:participant ACTOR:Alice Smith as S'],
    [
      'participant A as  The app; A',
      'participant:participant ACTOR:A AS:as restOfLine:The app NEWLINE:; ACTOR:A',
    ],
    ['participant a #b: c', 'participant:participant ACTOR:a'],
    ['participant a: b', 'participant:participant STRAY:a: b'],
    [
      'Actor A@{ x: 1 } as B',
      'participant_actor:Actor ACTOR:A CONFIG_START:@{ CONFIG_CONTENT: x: 1  CONFIG_END:} AS:as restOfLine:B',
    ],
    ['title Hello; title:  x', 'title:title Hello NEWLINE:; legacy_title:title:  x'],
    ['titles->>link: x', 'ACTOR:titles SOLID_ARROW:->> ACTOR:link TXT:: x'],
    ['link A: x@y', 'link:link ACTOR:A TXT:: x@y'],
    ['loop #x', 'loop:loop restOfLine:'],
    ['accDescr {a\nb} > <x', 'acc_descr_multiline_value:a\nb STRAY:> STRAY:< ACTOR:x'],
    ['Loop Note', 'loop:Loop restOfLine:Note'],
  ])('splits %s into tokens', (text, expected) => {
    const { kinds, texts } = lexSequence(text)
    const tokens = kinds.map((kind, at) => `${kind}:${texts[at]}`)
    // Drops "$end" and what follows it. `kinds` and `texts` are parallel lists, so an index found
    // in one is valid for `tokens` too.
    const actual = tokens.slice(0, kinds.indexOf('$end')).join(' ')
    // Removes a final "NEWLINE" only if its text is empty. One that comes from a semicolon stays,
    // as in "NEWLINE:;".
    expect(actual.replace(/ NEWLINE:$/, '')).toBe(expected)
  })
})

describe('participants', () => {
  it('keep their order, and use the label of a later declaration', () => {
    // A and B get their places from the message, before any declaration. The later "participant A
    // as Alice" changes the label but not the place, and "participant B" without a label keeps
    // "B".
    const { actors } = modelOf(
      'A->>B: hi',
      'participant C@{ "type": "database", "alias": "Store" }',
      'participant A as Alice',
      'actor D as wrap: Dora',
      'participant B',
    )
    expect([...actors.values()].map(({ name, description, type }) => [name, description, type])).toEqual([
      ['A', 'Alice', 'participant'],
      ['B', 'B', 'participant'],
      ['C', 'Store', 'database'],
      ['D', 'Dora', 'actor'],
    ])
    // D comes after C in the map, but `prevActor` is A, because A was declared again just before
    // D.
    expect(actors.get('D')).toMatchObject({ wrap: true, prevActor: 'A' })
  })

  it('can have a configuration in JSON with several lines, links, properties and details', () => {
    // The space after "}" matters: the lexer then gives no token for the line break, and the
    // parser has to find it in the text. "nowhere" has no "@" and "none" isn't JSON, so neither
    // adds a link. The first "@" separates label and address; the second one stays in the address.
    const { actors } = modelOf(
      'participant DB@{',
      '  "type": "queue",',
      '  "alias": "Store"',
      '} ',
      'link DB: Dashboard@https://example.com/@me',
      'link DB: nowhere',
      'links DB: {"Wiki": "https://example.com"}',
      'links DB: none',
      'properties DB: {"class": "big", "__proto__": 1}',
      'details DB: of the shop',
    )
    // The two maps are taken out because their entries are compared separately, including their
    // order.
    const { links, properties, ...rest } = actors.get('DB')!
    expect(rest).toMatchObject({ type: 'queue', description: 'Store', details: 'of the shop' })
    expect([...links]).toEqual([
      ['Dashboard', 'https://example.com/@me'],
      ['Wiki', 'https://example.com'],
    ])
    // "__proto__" has to arrive as an ordinary key, which works because the properties are in a
    // `Map`.
    expect([...properties.keys()]).toEqual(['class', '__proto__'])
  })

  it('can have a configuration in YAML with several lines', () => {
    // Both lines of YAML have the same indentation. If the parser trimmed the first one, they
    // would no longer be on the same level.
    const { actors } = modelOf('participant DB@{', '  type: queue', '  alias: Store', '}', 'DB->>A: x')
    expect(actors.get('DB')).toMatchObject({ type: 'queue', description: 'Store' })
  })

  it('can be in boxes', () => {
    // A already exists when the box declares it, whereas "constructor" is new and is also the name
    // of a property that plain objects inherit.
    const { boxes, actors } = modelOf(
      'A->>B: x',
      'box Aqua Team A',
      'participant A',
      'actor constructor',
      'end',
    )
    // `toMatchObject` compares the length of arrays, so this also checks that A is missing from
    // `actorKeys`, although its `box` is set.
    expect(boxes).toMatchObject([{ name: 'Team A', fill: 'Aqua', actorKeys: ['constructor'] }])
    expect(actors.get('A')!.box).toBe(boxes[0])
  })

  // "rgb(1, 2)" looks like a color but has too few components, so the complete text becomes the
  // name. "Background" isn't accepted as a color, unlike "ButtonFace", which keeps its spelling.
  it.each([
    ['rgb(1, 2, 3) Us', 'rgb(1, 2, 3)', 'Us'],
    ['rgb(1, 2) Us', 'transparent', 'rgb(1, 2) Us'],
    ['hsl(120deg 50% 50% / 0.5)', 'hsl(120deg 50% 50% / 0.5)', undefined],
    ['Frontend team', 'transparent', 'Frontend team'],
    ['Background Workers', 'transparent', 'Background Workers'],
    ['ButtonFace Us', 'ButtonFace', 'Us'],
    ['transparent wrap:Aqua', 'transparent', 'Aqua'],
    ['', 'transparent', undefined],
  ])('can be in a box with the color and name "%s"', (raw, color, text) => {
    // Where the expected text is undefined, only the color is compared.
    expect(parseBoxData(raw)).toMatchObject({ color, ...(text && { text }) })
  })
})

describe('the list of messages', () => {
  // Writes a message as "type from to text". Missing values become empty strings, so "12   fine"
  // has three spaces: type 12, no sender, no receiver. Numberings are objects and are written as
  // JSON.
  const entries = (...lines: string[]) =>
    modelOf(...lines).messages.map(({ type, from, to, message }) =>
      [type, from, to, typeof message === 'string' ? message : JSON.stringify(message)].join(' ').trim(),
    )

  it('also contains notes and the borders of blocks', () => {
    // "+" and "-" add entries of their own after the message, 17 and 18. The semicolon in
    // "par_over x; end" acts as a line break. A note beside one participant names it as both
    // `from` and `to`, so "note left of B: m" gives "2 B B m".
    expect(
      entries(
        'alt fine',
        'A->>+B: one',
        'else',
        'B-->>-A: two',
        'end',
        'par_over x; end',
        'note over A,B: n',
        'note left of B: m',
      ),
    ).toEqual([
      '12   fine',
      '0 A B one',
      '17 B',
      '13',
      '1 B A two',
      '18 B',
      '14',
      '32   x',
      '21',
      '2 A B n',
      '2 B B m',
    ])
  })

  it("contains the dots on lifelines, first the receiver's", () => {
    expect(entries('A()->>()B: x')).toEqual(['0 A B x', '59 B', '60 A'])
    // The message itself holds 61 for both dots, while the entries after it have 59 and 60.
    expect(modelOf('A()->>()B: x').messages[0]).toMatchObject({ centralConnection: 61, activate: true })
  })

  it('contains numberings, regardless of spaces at the ends of their lines', () => {
    // The first line ends with a space and the second with a no-break space. Both have to count as
    // spaces before the line break, or the next "autonumber" would be an error.
    expect(entries('autonumber 10 0.5 ', 'autonumber\u00a0', 'autonumber 3', 'autonumber off')).toEqual([
      '26   {"start":10,"step":0.5,"visible":true}',
      '26   {"visible":true}',
      '26   {"start":3,"step":1,"visible":true}',
      '26   {"visible":false}',
    ])
  })

  it('determines the positions at which participants are created and destroyed', () => {
    // The numbers are indexes in the list of messages: "B->>C: y" is 1 and creates C, "C-xA: z" is
    // 2 and destroys it. Nobody gets 3, the length of the list, as no message follows. Destroying
    // an unknown participant doesn't add it.
    const model = modelOf('A->>B: x', 'create actor C', 'B->>C: y', 'destroy C', 'C-xA: z', 'destroy Nobody')
    expect([...model.createdActors]).toEqual([['C', 1]])
    expect([...model.destroyedActors]).toEqual([
      ['C', 2],
      ['Nobody', 3],
    ])
    expect(model.actors.has('Nobody')).toBe(false)
  })

  it('can be accompanied by accessibility texts and several titles, of which the last one is used', () => {
    // There are three titles: one in the front matter and two in the diagram, in both spellings.
    // The description also loses the indentation of its second line.
    const text =
      '---\ntitle: Front\n---\nsequenceDiagram\ntitle One\ntitle: Two\naccTitle: T\naccDescr {a\n  b}'
    expect(parse(text)).toMatchObject({ title: 'Two', accTitle: 'T', accDescr: 'a\nb' })
  })
})

describe('the parser', () => {
  // Covers syntax errors, text that the lexer can't read, and errors that appear only when
  // statements are applied. In "A->>>: x" the arrow "->>" is read first, which leaves a stray ">"
  // where a name should be. The same character alone on a line is ignored, hence "none". The
  // second box has no name, so its message contains ''.
  it.each([
    [['loop x', 'A->>B: y'], "Expecting 'end', got '$end'"],
    [['end'], "Expecting 'NEWLINE', 'EOF', got 'end'"],
    [['loop x', 'else'], "Expecting 'end', got 'else'"],
    [
      ['box', 'A->>B: x', 'end'],
      "Expecting 'end', 'NEWLINE', 'participant', 'participant_actor', 'destroy', got 'ACTOR'",
    ],
    [['A->>B'], "Expecting 'TXT', got 'NEWLINE'"],
    [['A()->>+B: x'], "Expecting 'ACTOR', got '+'"],
    [['autonumber off 2'], "Expecting 'NEWLINE', 'NUM', 'off', got 'NUM'"],
    [['create A'], "Expecting 'participant', 'participant_actor', 'destroy', got 'ACTOR'"],
    [['participant A@{}'], "Expecting 'CONFIG_CONTENT', got 'CONFIG_END'"],
    [['note A: x'], "Expecting 'over', 'left_of', 'right_of', got 'ACTOR'"],
    [['A->>>: x'], "Expecting 'ACTOR', got 'INVALID'"],
    [['participant'], 'Lexical error on line 2. Unrecognized text.'],
    [['accDescr {', 'A->>B: x'], 'Lexical error on line 3. Unrecognized text.'],
    [['+A'], "Expecting 'NEWLINE', 'ACTOR', 'participant', 'note', 'end', got '+'"],
    [['deactivate A'], 'Trying to inactivate an inactive participant (A)'],
    [
      ['box One', 'participant A', 'end', 'box', 'participant A', 'end'],
      "A same participant should only be defined in one Box: A can't be in 'One' and in '' at the same time.",
    ],
    [
      ['create participant B', 'B->>A: x'],
      'The created participant B does not have an associated creating message after its declaration. Please check the sequence diagram.',
    ],
    [
      ['destroy B', 'A->>C: x'],
      'The destroyed participant B does not have an associated destroying message after its declaration. Please check the sequence diagram.',
    ],
    [
      ['participant A@{ a: [ }'],
      'Config of participant "A" is not valid YAML. YAML: unexpected end of the stream within a flow collection',
    ],
    [['>', 'A->>B: x'], 'none'],
    // Syntax errors are reported before errors in the model.
    [['deactivate A', 'A->>B'], "Expecting 'TXT', got 'NEWLINE'"],
  ])('handles errors in %s', (lines, expected) => {
    expect(errorLineOf(...lines)).toBe(expected)
  })
})

it('any statements result in a model or a KivaError', () => {
  // Many pieces are incomplete or belong inside a statement, so that joining them gives valid and
  // broken diagrams alike. "\n" is listed twice, which doubles its chance of being picked.
  const pieces = [
    ...[
      'A',
      'B',
      'link',
      'note over A',
      'note left of B',
      'loop x\n',
      'alt',
      'else',
      'end\n',
      'box Aqua x\n',
    ],
    ...[
      'participant ',
      'actor ',
      '@{ type: queue }',
      ' as ',
      'create ',
      'destroy ',
      'activate ',
      'deactivate ',
    ],
    ...[
      '->>',
      '-->>',
      '-x',
      '()',
      '+',
      '-',
      ':',
      ': text\n',
      ': {"a": 1}\n',
      ';',
      '#',
      '\n',
      ' ',
      '\u3000',
      '\n',
    ],
    ...[
      'autonumber ',
      '12 ',
      'off',
      'title ',
      'accTitle:',
      'accDescr{',
      '}',
      'properties ',
      '<<->>',
      '/|-',
      'rect ',
    ],
  ]
  // The generator starts from the seed, so a failure can be repeated with the number in its
  // message. Each text has 30 pieces, joined without separators, so neighbors can also merge into
  // new tokens.
  for (const seed of seeds(300)) {
    const random = randomFrom(seed)
    const text = Array.from({ length: 30 }, () => pieces[Math.floor(random() * pieces.length)]).join('')
    try {
      parse(`sequenceDiagram\n${text}`)
    } catch (error) {
      // Reached only if `parse` throws. A text that gives a model passes without any look at its
      // content.
      expect(error, `SEED=${seed}`).toBeInstanceOf(KivaError)
    }
  }
})
