/*
 * Checks event models from the text to the finished SVG. The first group parses short texts and
 * compares lanes, relations, data and error messages with exact values. The second renders them
 * and reads coordinates back out of the SVG, since distances and crossings matter there more than
 * the exact markup. Fixed examples pin down single rules, while texts put together from seeds
 * check that boxes stay apart and that accepted texts draw without faults.
 */
import { describe, expect, it } from 'vitest'
import { fallbackMeasurer } from '../../drawing/widths.ts'
import { parse } from '../../index.ts'
import { lineFaults } from '../../testing/lineFaults.ts'
import { seeds } from '../../testing/random.ts'
import { readDrawing } from '../../testing/readDrawing.ts'
import { errorOf, randomText, renderDiagram, svgFaults } from '../../testing/renderDiagram.ts'
import { dataBlockText, type EventModelingModel } from './eventModel.ts'

/**
 * The header takes the first line, so line numbers in errors are one higher than in the given
 * text.
 */
const modelOf = (text: string) => parse(`eventmodeling\n${text}`) as unknown as EventModelingModel
const arrowsOf = (text: string) =>
  modelOf(text).relations.map(({ source, target }) => `${source.id}>${target.id}`)

describe('the parser', () => {
  it('assigns frames to lanes', () => {
    // Frames need no line of their own. A name with exactly one dot has a namespace, so `a.b.c`
    // stays whole and goes to the lane without one. Namespaces count on from the base of their
    // group, hence 201 for the first in the events.
    const { boxes, lanes } = modelOf(
      'tf 01 evt ns.Thing tf 2 ui A\nrf 03 command a.b.c tf 04 rmo ns.X tf 05 evt B',
    )
    expect(
      boxes.map(({ name, namespace, kind, reset, lane }) => [name, namespace, kind, reset, lane.index]),
    ).toEqual([
      ['Thing', 'ns', 'event', false, 201],
      ['A', undefined, 'ui', false, 0],
      ['a.b.c', undefined, 'command', true, 100],
      ['X', 'ns', 'readmodel', false, 101],
      ['B', undefined, 'event', false, 200],
    ])
    // Lanes are sorted by index (0, 100, 101, 200, 201), not by the order in which the frames need
    // them.
    expect(lanes.map(({ label }) => label)).toEqual([
      ...['UI/Automation', 'Command/Read Model', 'C/RM: ns', 'Events', 'Stream: ns'],
    ])
  })

  // In the first row 03 shares its lane with 02, so its arrow comes from 01, and the reset at 04
  // prevents one. In the second, the search from 03 ends at the reset of 02 in the same lane. In
  // the third, named sources replace the search: repeated ids count once, the unknown 99 is
  // dropped, and the order is that of the frames. The last keeps a relation of a frame to itself.
  it.each([
    ['tf 01 ui A\ntf 02 cmd B\ntf 03 rmo C\nrf 04 evt D', ['01>02', '01>03']],
    ['tf 01 evt A\nrf 02 ui B\ntf 03 ui C\ntf 04 cmd D', ['03>04']],
    ['tf 01 ui A\ntf 02 evt B\ntf 03 cmd C ->> 02 ->> 01 ->> 02 ->> 99', ['01>02', '01>03', '02>03']],
    ['tf 01 ui A ->> 01', ['01>01']],
  ])('connects the frames in %j with the arrows %j', (text, arrows) => {
    expect(arrowsOf(text)).toEqual(arrows)
  })

  it('accepts a title at the start of a line, and comments', () => {
    // A title inside a comment or at the start of a longer word must not count as one. Hence the
    // comment after frame 01 and the entity called `titles`.
    const model = modelOf(
      '\n  title  My   model %% note\naccTitle: Read me\naccDescr {\n a\n  b\n}\ntf 01 ui A // title x\n/* tf 01 ui A */\n%% tf 01\ntf 02 ui titles',
    )
    expect(model).toMatchObject({ title: 'My model', accTitle: 'Read me', accDescr: 'a\nb' })
    expect(model.boxes.map(({ name }) => name)).toEqual(['A', 'titles'])
  })

  it('reads data, notes and specifications', () => {
    // A named block wins over inline data, and of two blocks with one name the first counts. The
    // name `none` has no block, so the inline text is used. Blank lines around the data and the
    // common indentation go, while deeper indentation stays.
    const model = modelOf(
      'tf 01 ui A [[d]] `json` { "x": 1 }\ntf 02 ui B [[none]] "b"\ndata d `json` {\n\n    a: 1 \n      // b\n\n}\ndata d {\n other\n}\nnote 01 `md` {\n text\n}\ngwt 02 given evt X cmd Y then evt Z',
    )
    expect(model.boxes.map(({ data, dataType }) => [data, dataType])).toEqual([
      ['a: 1\n  // b', 'json'],
      ['b', undefined],
    ])
    expect(model.notes).toEqual([{ frame: '01', text: 'text', dataType: 'md' }])
    // Compared as a string, which also fixes the order of the keys. A part that the text leaves
    // out is an empty list.
    expect(JSON.stringify(model.specifications)).toBe(
      '[{"frame":"02","given":["X","Y"],"when":[],"then":["Z"]}]',
    )
  })

  // Braces are looked for before quotes, so `"a{b}c"` gives only `b`. In `"a}{"` the closing brace
  // comes first, and the end is held at the start of the content, which gives an empty text
  // instead of a wrong piece.
  it.each([
    ['{ a }', 'a'],
    ['"a{b}c"', 'b'],
    ["'a'", 'a'],
    ['"a}{"', ''],
    ['{\n  \n}', ''],
  ])('reads the data block %j as %j', (raw, text) => {
    expect(dataBlockText(raw)).toBe(text)
  })

  it.each([
    ['tf 01 ui A\n\ntf 01 ui B', 'semantic', 'Duplicate event modeling frame ID "01" on line 4'],
    ['tf A', 'syntax', "Expecting token of type 'EM_FID' but found `A`."],
    ['tf 01 A', 'syntax', 'Expecting an entity type but found `A`.'],
    ['tf 01 ui A `x` "b"', 'syntax', 'Expecting a data type but found `x`.'],
    ['tf 01 ui A `md`', 'syntax', "Expecting token of type 'EM_DATA_INLINE'"],
    ['data d { a }', 'syntax', "Expecting token of type 'EM_DATA_BLOCK' but found `{ a }`."],
    ['gwt 01 given evt a.b then evt c', 'syntax', "Expecting token of type 'then' but found `.`."],
    [
      '01',
      'syntax',
      'Expecting a frame, an entity, a data block, a note, or a specification but found `01`.',
    ],
    ['tf 01 ui 灯', 'syntax', 'Lexical error on line 2.'],
  ])('rejects %j', (text, code, message) => {
    const error = errorOf(`eventmodeling\n${text}`)
    expect([error?.code, error?.type]).toEqual([code, 'eventmodeling'])
    expect(error?.message).toContain(message)
  })
})

describe('the drawing', () => {
  const draw = (text: string, options = {}) => renderDiagram(`eventmodeling\n${text}`, options)
  // Reads x, y, width and height of the rectangles that directly follow the group of a frame, in
  // the order of the drawing.
  const boxesOf = (svg: string) =>
    [
      ...svg.matchAll(/kiva-node[^>]*><rect x="([\d.]+)" y="([\d.]+)" width="([\d.]+)" height="([\d.]+)"/g),
    ].map(match => match.slice(1).map(Number) as [number, number, number, number])

  it('lets frames of different lanes overlap on the x axis', () => {
    const [a, b] = boxesOf(draw('tf 01 ui A\ntf 02 cmd B').svg)
    // Both boxes have the least width of 96, so the second starts at max(96 / 2, 96 - 80) = 48.
    expect(b![0] - a![0]).toBe(48)
    // A vertical command right after the start shows that the arrow is straight. The two boxes
    // share 48 of the x axis, more than the 16 it takes.
    expect(draw('tf 01 ui A\ntf 02 cmd B').svg).toMatch(/kiva-edge[^>]*><path d="M[\d.]+,[\d.]+V/)
  })

  it('keeps frames apart, both from left to right and from top to bottom', () => {
    const pieces = ['ui A', 'cmd Buy.Something', 'evt It', 'rmo X { some data }', 'evt a.b', 'pcr LongName']
    for (const seed of seeds(40)) {
      const kinds = randomText(
        seed,
        '',
        pieces.map(piece => `${piece}\n`),
      )
        .trim()
        .split('\n')
      // The index serves as id, so no text is rejected for a duplicate. Every fourth frame,
      // beginning with the first, resets the sequence.
      const text = kinds.map((kind, at) => `${at % 4 ? 'tf' : 'rf'} ${at} ${kind}`).join('\n')
      for (const maxWidth of [0, 300]) {
        const boxes = boxesOf(draw(text, { maxWidth }).svg)
        expect(boxes).toHaveLength(kinds.length)
        for (const [index, a] of boxes.entries())
          for (const b of boxes.slice(index + 1)) {
            // Two boxes are apart if one ends before the other begins on at least one axis.
            // Touching edges are allowed.
            const areSideBySide = a[0] + a[2] <= b[0] || b[0] + b[2] <= a[0]
            expect(areSideBySide || a[1] + a[3] <= b[1] || b[1] + b[3] <= a[1], text).toBe(true)
          }
      }
    }
  })

  it('never draws an arrow along the side of another frame', () => {
    const { svg } = renderDiagram(
      'eventmodeling\ntf 01 cmd PlaceOrder { "sku": "A1", "count": 2 }\ntf 02 evt OrderPlaced\ntf 03 ui Confirmation',
    )
    const [, x, w] = /data-id="01"><rect x="([\d.]+)" y="[\d.]+" width="([\d.]+)"/.exec(svg)!
    const [, data] = /data-id="02-03"><path d="([^"]+)/.exec(svg)!
    // The numbers before commas are the x values of the path's points. None may come within 1 of
    // the right side of frame 01, whose lane lies between those of 02 and 03, as the arrow would
    // look like part of its border.
    for (const [, at] of data!.matchAll(/([\d.]+),/g)) expect(Math.abs(+x! + +w! - +at!)).toBeGreaterThan(1)
  })

  it.each([
    'ui Checkout, cmd PlaceOrder, evt OrderPlaced, evt StockReserved ->> 02, rmo OrderView ->> 03 ->> 04',
    'ui Upload, cmd UploadFile, evt FileUploaded, rmo Files, pcr Scanner, cmd ScanFile, evt FileClean, evt FileInfected ->> 06, rmo FileList ->> 03 ->> 07 ->> 08',
    'ui Page, cmd AddTodo, evt TodoAdded, rmo TodoList, ui Page, cmd CompleteTodo, evt TodoCompleted, rmo TodoList ->> 03 ->> 07',
    'evt Orders { id: 12 }, rmo Cache { id: 12 }, pcr Sales.Queue { id: 12 }, pcr Search, pcr Mailer ->> 03, ui Review ->> 01, rmo Report',
  ])('draws arrows that can be told apart (%s)', frames => {
    // The ids follow from the position in the list, and the sources after `->>` refer to them.
    const lines = frames.split(', ').map((frame, index) => `tf 0${index + 1} ${frame}`)
    expect(lineFaults(draw(lines.join('\n')).svg, fallbackMeasurer)).toEqual([])
  })

  it('leads no arrow around an unrelated frame if there is room between the lanes', () => {
    const frames = ['ui CartForm', 'cmd ConfirmCart', 'evt CartUpdated', 'evt CartUpdated ->> 02']
    const lines = [...frames, 'rmo Carts ->> 03 ->> 04'].map((frame, index) => `tf 0${index + 1} ${frame}`)
    const { items, lines: arrows } = readDrawing(draw(lines.join('\n')).svg, fallbackMeasurer)
    // Frames 02 and 05 share the middle lane, and 03 and 04 are events below it. An arrow that
    // went around the command would have to rise above its top.
    const commandTop = items.find(({ id }) => id === '02')!.area.top
    const fromEvents = arrows.filter(({ id }) => /^0[34]-05$/.test(id))
    expect(fromEvents).toHaveLength(2)
    // The points are a flat list of x and y in turn, so the odd places hold the y values. The
    // smallest is the highest point of the arrow.
    for (const { points } of fromEvents)
      expect(Math.min(...points.filter((_, at) => at % 2 === 1))).toBeGreaterThan(commandTop)
  })

  it('runs from top to bottom if there is little space, with separate tracks for long arrows', () => {
    // The arrows from 01 to 04 and from 02 to 05 span the places 0 to 3 and 1 to 4. They overlap
    // and need two tracks.
    const text = 'tf 01 ui A\ntf 02 cmd B\ntf 03 evt C\ntf 04 rmo D ->> 01\ntf 05 evt E ->> 02'
    const { svg, width } = draw(text, { maxWidth: 300 })
    expect(width).toBe(300)
    // Only arrows on the rail begin with a horizontal line followed by a vertical one, and the
    // number between the two commands is the x of their track.
    const rails = [...svg.matchAll(/d="M[\d.]+,[\d.]+H([\d.]+)V/g)].map(([, x]) => Number(x))
    expect(Math.abs(rails[0]! - rails[1]!)).toBe(8)
    // Without the automatic change of direction, a small width gives the same drawing as no width
    // at all.
    expect(draw(text, { maxWidth: 300, autoDirection: false }).svg).toBe(draw(text).svg)
  })

  it('can consist of a single note', () => {
    const { svg } = draw('note 01 {\n a\n\n b\n}')
    // Nothing stands above the note, so it starts at the padding, without the gap that otherwise
    // separates it from the lanes.
    expect(svg).toContain('<rect x="8" y="8"')
    expect(svg).not.toContain('kiva-em-lane')
  })

  it("has no faults for any text that isn't rejected", () => {
    // The pieces include unclosed braces and comments, references to data that may not exist, and
    // repeated ids, so many of the texts are only partly valid.
    const pieces = [
      ...['tf 01 ui A\n', 'rf 02 evt b.C ', '->> 01 ', '[[d]]', '{ x }', '`md`', '"y"', 'data d {\na\n}\n'],
      ...[
        'note 02 {\nb\n}\n',
        'gwt 01 given evt A then cmd B\n',
        '\n',
        '{',
        '/*',
        'tf 3 cmd title\n',
        ' title x',
      ],
    ]
    for (const seed of seeds(300)) {
      const text = randomText(seed, 'eventmodeling\n', pieces, 6)
      // Rejected texts are skipped, as only what the parser accepts has to give a drawing without
      // faults. The text is passed along so that a failure shows which one it was.
      if (!errorOf(text)) expect(svgFaults(renderDiagram(text, { maxWidth: 200 }).svg), text).toEqual([])
    }
  })
})
