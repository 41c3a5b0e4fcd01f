/*
 * Renders small sequence diagrams from source text through the public `render` function and checks
 * the resulting SVG string. Regular expressions pull tags, attributes and path data out of the
 * SVG, because no DOM is built. Most tests compare these with exact coordinates or with distances
 * between lifelines, and others check colors, escaping or output size. At the end, seeded random
 * diagrams are tested for rules that must hold for every drawing, such as staying within the
 * bounds. Expected coordinates are in the system of the inner group, before its translation by the
 * padding.
 */
import { describe, expect, it } from 'vitest'
import { fallbackMeasurer } from '../../drawing/widths.ts'
import { type RenderOptions, render } from '../../index.ts'
import { randomFrom, seeds } from '../../testing/random.ts'

/**
 * The literal coordinates and sizes in the tests hold only for the text widths of this measurer.
 */
const options = { measurer: fallbackMeasurer }
/**
 * Adds the header line, so tests pass only statements. `otherOptions` is spread last and therefore
 * replaces `config` as a whole if it contains one.
 */
const renderLines = (
  lines: readonly string[],
  config: Record<string, unknown> = {},
  otherOptions: RenderOptions = {},
) =>
  render(['sequenceDiagram', ...lines].join('\n'), {
    ...options,
    config: { sequence: config },
    ...otherOptions,
  })

/** Returns the opening tags of all elements with a class. */
function tagsWithClass(svg: string, className: string): string[] {
  // `\b` also matches before a hyphen, so a class name finds longer names that continue with one:
  // "kiva-actor" would also match "kiva-actor-footer". The `g` flag is required, since `matchAll`
  // throws without it.
  return [
    ...svg.matchAll(
      new RegExp(`<(?:g|rect|path|text|circle)[^>]* ?class="[^"]*\\b${className}\\b[^"]*"[^>]*>`, 'g'),
    ),
  ].map(([tag]) => tag)
}
/**
 * The space before the name keeps `x` from matching `rx`, and `width` from matching
 * `stroke-width`.
 */
const attribute = (tag: string, name: string) => new RegExp(` ${name}="([^"]*)"`).exec(tag)?.[1]
/**
 * A missing attribute becomes NaN, which fails the comparisons below instead of passing as 0.
 */
const numbers = (tag: string, ...names: string[]) => names.map(name => Number(attribute(tag, name)))
/** The path data of all messages, without their arrowheads. */
const messagePaths = (svg: string) =>
  [...svg.matchAll(/kiva-message"[^>]*><path d="([^"]*)"/g)].map(([, d]) => d)
/**
 * Each lifeline becomes `[x, top, bottom]`, in the order of the elements in the SVG. A path of
 * another shape makes `exec` return null, and the test throws.
 */
const lifelinesOf = (svg: string) =>
  tagsWithClass(svg, 'kiva-lifeline').map(tag =>
    /M([\d.-]+),([\d.-]+)V([\d.-]+)/.exec(tag)!.slice(1).map(Number),
  )

// The padding of 8 on each side adds 16 to both sizes. An empty diagram has a minimum content
// width of 40, hence 56, and only the gaps as its height: 6 + 20 + 16 = 42. Two participants give
// 44 + 6 + 20 + 44 + 16 = 130. A row without text adds 20 to that, and a row with one line of text
// adds 37.
it.each([
  ['an empty diagram', [], 56, 42],
  // The participants at the top and bottom are 44 high. Between them are gaps of 6 and 20, and the row of the message.
  ['two participants', ['participant A', 'participant B'], 184, 130],
  ['a message without text', ['A->>B:'], 184, 150],
  ['a message of one line', ['A->>B: x'], 184, 167],
])('the drawing of %s has the expected size', (_, lines, width, height) => {
  expect(renderLines(lines)).toMatchObject({ width, height, links: [] })
})

describe('messages', () => {
  it('end at the activations that they start, and leave space for their arrowheads', () => {
    // The lifelines are at 0 and 104, and a bar begins 5 to the left of its lifeline, at 99. An
    // arrow stops 7 before its target (92 at the bar, 7 at the bare lifeline of A), a cross stops
    // 4 before it (95), and the line types `->` and `-)` reach it.
    const { svg } = renderLines(['A->>+B: x', 'A->>+B: x', 'B-->>-A: x', 'B->A: x', 'A-xB: x', 'A-)B: x'])
    expect(messagePaths(svg)).toEqual([
      'M0,87H92',
      'M0,124H92',
      'M99,161H7',
      'M99,198H0',
      'M0,235H95',
      'M0,272H99',
    ])
    const bars = tagsWithClass(svg, 'kiva-activation').map(tag => numbers(tag, 'x', 'y', 'height'))
    // The third message closes the bar that was opened last, so the inner one runs from 124 to
    // 161. Nothing closes the outer one, which therefore runs to the end of the rows: 272 + 20 =
    // 292, or 87 + 205.
    expect(bars).toEqual([
      [99, 87, 205],
      [103, 124, 37],
    ])
  })

  it('move participants apart if their texts need more space', () => {
    const word = 'w'.repeat(40)
    const width = fallbackMeasurer.width(word, 14, 0)
    // Only the first gap has to grow. The second has the short text "x" and keeps the default
    // distance of 104, which shows that the extra space isn't shared with gaps that the long
    // message doesn't cross.
    const [first, second, third] = lifelinesOf(renderLines([`A->>B: ${word}`, `B->>C: x`]).svg).map(
      ([x]) => x!,
    )
    expect(second! - first!).toBeCloseTo(width + 34, 1)
    expect(third! - second!).toBeCloseTo(104, 1)
  })

  it('distribute the space for a long text evenly over all gaps that the message crosses', () => {
    const word = 'w'.repeat(60)
    const places = lifelinesOf(
      renderLines(['participant A', 'participant B', 'participant C', `A->>C: ${word}`]).svg,
    )
    // B has to end up in the middle, although no message starts or ends there.
    const [a, b, c] = places.map(([x]) => x!)
    expect(c! - a!).toBeCloseTo(fallbackMeasurer.width(word, 14, 0) + 34, 1)
    expect(b! - a!).toBeCloseTo(c! - b!, 1)
  })

  it('have a background behind texts that a lifeline would cross', () => {
    // Counts backgrounds by their corner radius, as they have no class of their own here. `match`
    // returns null if there are none, hence the fallback to 0.
    const plates = (...lines: string[]) => renderLines(lines).svg.match(/rx="3"/g)?.length ?? 0
    // The text is centered between A and C, where the lifeline of B runs. Between the neighbors A
    // and B in the next check, there is no lifeline to cross.
    expect(plates('participant A', 'participant B', 'participant C', 'A->>C: words')).toBe(1)
    expect(plates('A->>B: words')).toBe(0)
    // A text that extends beyond its box needs a background, too.
    for (const box of ['box Navy', 'box Backend'])
      expect(plates(box, 'participant A', 'end', 'A->>A: words that are longer than the box')).toBe(1)
  })

  it('have an outline in the page color if they leave a colored box, and so do their markers', () => {
    const box = ['box Navy', 'participant A', 'participant B', 'end']
    // Returns one string for each group of outlines. The match is lazy so that it stops at the
    // first closing tag.
    const outlinesOf = (...rows: string[]) =>
      [...renderLines([...box, ...rows]).svg.matchAll(/<g class="kiva-casings".*?<\/g>/g)].map(([svg]) => svg)
    // Neither message leaves the box that holds A and B, so no outline is expected. In the loop
    // below, C first appears after the box has ended and is therefore outside of it.
    expect(outlinesOf('A->>B: x', 'B->>B: x')).toEqual([])
    // The number of markers that each arrow has besides its line. For example, `->>()` has an
    // arrowhead and a dot, so its outline must consist of 1 + 2 = 3 shapes.
    const markers = { '->': 0, '->>': 1, '<<->>': 2, '-x': 1, '-)': 1, '-|\\': 1, '-\\\\': 1, '->>()': 2 }
    for (const [arrow, count] of Object.entries(markers)) {
      const outlines = outlinesOf(`B${arrow}C: x`)
      expect(outlines, arrow).toHaveLength(1)
      expect(outlines[0]!.match(/<(path|circle)/g), arrow).toHaveLength(1 + count)
      // Outlines must not keep the line color of the markers that they copy, or leave out their
      // stroke, because they would then not stand out from the line.
      expect(outlines[0], arrow).not.toMatch(/var\(--_l\)|stroke="none"/)
    }
    // Next to several activations, a message from B to itself also extends beyond the box.
    expect(outlinesOf(...Array<string>(5).fill('activate B'), 'B->>B: x')).toHaveLength(1)
  })

  it('can be numbered', () => {
    const numbersOf = (lines: string[], config = {}) =>
      [...renderLines(lines, config).svg.matchAll(/kiva-sequence-number.*?>([\d.]+)<\/text>/g)].map(
        ([, each]) => each,
      )
    // The note between the messages must not use up a number, so 15 follows 10 directly. The
    // message after "autonumber off" has none.
    expect(
      numbersOf(['autonumber 10 5', 'A->>B: x', 'note over A: n', 'A->>B: x', 'autonumber off', 'A->>B: x']),
    ).toEqual(['10', '15'])
    // In floating point, 1 + 0.1 + 0.1 is 1.2000000000000002, so the expected "1.2" also requires
    // that the sum is rounded.
    expect(numbersOf(['autonumber 1 0.1', 'A->>B: x', 'A->>B: x', 'A->>B: x'])).toEqual(['1', '1.1', '1.2'])
    expect(numbersOf(['A->>B: x'], { showSequenceNumbers: true })).toEqual(['1'])
  })

  it('from a participant to itself have a number below the number of the previous message', () => {
    const { svg } = renderLines(['autonumber', 'A->>B: x', 'B->>A: x', 'B->>B: x'])
    // Skips the first number and compares only the last two rows. A difference above 16 keeps the
    // two numbers from touching, since both are at the lifeline of B.
    const [, above, selfMessage] = [...svg.matchAll(/kiva-sequence-number"><rect [^>]*?y="([\d.]+)"/g)]
    expect(Number(selfMessage![1]) - Number(above![1])).toBeGreaterThan(16)
  })

  it('from a participant to itself have a loop at the vertical center of their text', () => {
    // Each loop is 22 high and extends 28 to the right of its starting edge. The first is centered
    // at 91. The second message starts a bar, whose edge is 5 further right: the loop reaches 33
    // instead of 28, and its arrow ends at 12 instead of 7. The cross of the third needs only 4,
    // so it ends at 9.
    const { svg } = renderLines(['A->>A: one<br/>two<br/>three', 'A->>+A: x', 'A()--xA: x'], {
      rightAngles: true,
    })
    expect(messagePaths(svg)).toEqual(['M0,80H28V102H7', 'M0,132H33V154H12', 'M4,168H33V190H9'])
  })
})

describe('participants', () => {
  it('appear and disappear with the messages that create and destroy them', () => {
    const { svg } = renderLines([
      'A->>B: x',
      'create actor C',
      'B->>C: y',
      'destroy C',
      'C->>B: z',
      'B->>A: w',
    ])
    // C exists only between its two messages, so its lifeline has to begin below the start of A's
    // and stop above the end of A's.
    const [a, , c] = lifelinesOf(svg)
    expect(c![1]).toBeGreaterThan(a![1]!)
    expect(c![2]).toBeLessThan(a![2]!)
    expect(tagsWithClass(svg, 'kiva-destroy')).toHaveLength(1)
    // C was destroyed and must not appear again at the bottom.
    expect(tagsWithClass(svg, 'kiva-actor-footer').map(tag => attribute(tag, 'data-id'))).toEqual(['A', 'B'])
    expect(
      tagsWithClass(renderLines(['A->>B: x'], { mirrorActors: false }).svg, 'kiva-actor-footer'),
    ).toEqual([])
  })

  it('are active until they are destroyed at the latest', () => {
    // B has two open bars when it is destroyed. The message `B-->>-A` closes one, and the
    // destruction has to close the other at the same height. The later "activate B" must not add a
    // third bar.
    const { svg } = renderLines([
      'A->>+B: x',
      'B->>+B: y',
      'destroy B',
      'B-->>-A: z',
      'activate B',
      'A->>A: w',
    ])
    const lifeEnd = lifelinesOf(svg)[1]![2]
    const bars = tagsWithClass(svg, 'kiva-activation').map(tag => numbers(tag, 'y', 'height'))
    expect(bars.map(([y, height]) => y! + height!)).toEqual([lifeEnd, lifeEnd])
  })

  it('can be hidden if no statement uses them', () => {
    // A is declared but has no message, so only the lifelines of B and C remain.
    const { svg } = renderLines(['participant A', 'participant B', 'B->>C: x'], {
      hideUnusedParticipants: true,
    })
    expect(lifelinesOf(svg)).toHaveLength(2)
  })

  it('are drawn with escaped names, texts and colors', () => {
    // Each statement puts quotes or angle brackets into a different place of the output: an id, a
    // label, a class, the text of a message and a color. In the class, this punctuation is dropped
    // and only the words "big script" are left.
    const { svg } = renderLines([
      'participant A" onload="x',
      'participant C as <img src=x> & "co"',
      'properties C: {"class": "big\\"><script>"}',
      'C->>C: <script>alert(1)</script>',
      'rect red"/><script>',
      'end',
    ])
    expect(svg).not.toMatch(/<(?:script|img)/)
    expect(svg).toContain('kiva-actor-participant big script"')
  })
})

describe('blocks', () => {
  it('extend beyond their messages, and contain the frames of inner blocks', () => {
    const { svg } = renderLines(['loop a', 'opt b', 'A->>B: x', 'end', 'end'])
    const frames = [...svg.matchAll(/kiva-frame-(\w+)"><rect x="([\d.-]+)" y="([\d.-]+)" width="([\d.-]+)"/g)]
    // A frame is written when its block ends, so the inner one comes first. It extends 20 beyond
    // the lifelines at 0 and 104 (from -20 to 124), and the outer one another 10 on each side
    // (from -30 to 134).
    expect(frames.map(([, kind, x, y, w]) => [kind, x, y, w])).toEqual([
      ['opt', '-20', '97', '144'],
      ['loop', '-30', '62', '164'],
    ])
  })

  it('keep their sides away from the next lifeline', () => {
    const { svg } = renderLines([
      'participant A',
      'participant B',
      'alt x',
      `A->>A: ${'w'.repeat(20)}`,
      `note right of A: ${'w'.repeat(20)}`,
      'end',
    ])
    const [, x, w] = /kiva-frame-alt"><rect x="([\d.-]+)" y="[\d.]+" width="([\d.]+)"/.exec(svg)!
    // The long texts are all at the right of A, so they push the side of the frame towards B. The
    // gap between A and B has to grow along with it.
    expect(lifelinesOf(svg)[1]![0]! - (Number(x) + Number(w))).toBeGreaterThanOrEqual(12)
  })

  it('change the color of messages and lifelines that would not be visible on their background', () => {
    const { svg } = renderLines([
      'rect rgb(10, 10, 40)',
      'A->>B: x',
      'end',
      'rect nothing',
      'A->>B: y',
      'end',
    ])
    // Both lifelines are drawn again on top of the background.
    expect(svg).toMatch(/<path d="M\d+,\d+V\d+M\d+,\d+V\d+" stroke="[^"]+" stroke-opacity="0.5"\/><\/g>/)
    const [dark, plain] = tagsWithClass(svg, 'kiva-message')
    expect(attribute(dark!, 'stroke')).toBe('var(--kiva-fg-on-dark,#fff)')
    // "nothing" isn't a color, so the message gets no stroke of its own and inherits the one of
    // its group.
    expect(attribute(plain!, 'stroke')).toBeUndefined()
    // If the inner color is nearly transparent or missing, the dark color behind it remains visible.
    for (const color of ['rgba(0, 0, 255, 0.1)', '']) {
      const pale = [`rect ${color}`, 'A->>B: x', 'end']
      const boxed = ['box Navy', 'participant A', 'participant B', 'end', ...pale]
      // The dark background comes from a participant box in one case and from an outer `rect`
      // block in the other. Both must be found behind the pale block.
      for (const lines of [boxed, ['rect navy', ...pale, 'end']])
        expect(attribute(tagsWithClass(renderLines(lines).svg, 'kiva-message')[0]!, 'stroke')).toBe(
          'var(--kiva-fg-on-dark,#fff)',
        )
    }
  })

  it('are visible on all colored boxes that they cross, and so is the cross at the end of a lifeline', () => {
    // The frame crosses a dark box, a light box and an area without a box, so it needs two
    // contrast colors besides its normal one.
    const boxes = ['box Navy', 'participant A', 'end', 'box Ivory', 'participant B', 'end', 'participant C']
    const rows = ['alt yes', 'A->>C: x', 'else no', 'C->>A: x', 'end', 'destroy A', 'C-xA: x']
    const { svg } = renderLines([...boxes, ...rows])
    // Cuts off everything before the frame, so that the first `<rect` and the contrast groups
    // found below belong to it.
    const frame = svg.slice(svg.indexOf('kiva-frame-alt'))
    const left = /<rect x="([\d.-]+)"/.exec(frame)![1]
    const onBoxes = frame.match(/<g stroke="var\(--kiva-fg-on-.*?<\/g>/g)!
    expect(onBoxes).toEqual([expect.stringContaining('on-light'), expect.stringContaining('on-dark')])
    // The side of the frame, and the line above "else".
    expect(onBoxes[1]).toMatch(new RegExp(`M${left},\\d+V.* d="M${left},.*stroke-dasharray`))
    expect(attribute(tagsWithClass(svg, 'kiva-destroy')[0]!, 'stroke')).toBe('var(--kiva-fg-on-dark,#fff)')
  })

  it("don't inflate the drawing if hundreds of them cross hundreds of boxes", () => {
    // There are 300 × 300 = 90,000 crossings. The limit of a million characters leaves about 11
    // for each, too few to write a separate piece of frame per crossing.
    const boxes = Array.from({ length: 300 }, (_, at) => `box Red\nparticipant p${at}\nend`)
    const { svg } = renderLines([...boxes, ...Array<string>(300).fill('opt\np0->>p299: x\nend')])
    expect(svg.length).toBeLessThan(1_000_000)
  })
})

describe('a sequence diagram with limited width', () => {
  const lines = [
    'Alice->>Bob: Hello there, how have you been all this time?',
    'Bob->>Carol: Fine',
    'Carol->>Alice: x',
  ]

  it('moves participants closer together and wraps texts', () => {
    const wide = renderLines(lines)
    const narrow = renderLines(lines, {}, { maxWidth: 300 })
    expect(narrow.width).toBeLessThanOrEqual(300)
    expect(narrow.height).toBeGreaterThan(wide.height)
    // A limit that equals the natural width must change nothing, so the drawing may be exactly as
    // wide as `maxWidth`.
    expect(renderLines(lines, {}, { maxWidth: wide.width }).svg).toBe(wide.svg)
  })
})

/** Returns random statements. All blocks are closed at the end. */
function randomDiagram(random: () => number): string[] {
  // Uses up one random number per call. The order of the calls thus determines the diagram of a
  // seed, and adding a call changes all diagrams after it.
  const pick = <T>(list: readonly T[]) => list[Math.floor(random() * list.length)]!
  const randomName = () => pick(['A', 'B', 'C', 'D', 'Eve'])
  const randomText = () =>
    pick(['', 'ok', 'Look up the account', '查询用户信息', 'one<br/>two', 'x'.repeat(50)])
  // Holds the blocks that still need an "end", the innermost last.
  const openBlocks: string[] = []
  const lines = ['box Navy Back', 'participant C', 'actor D', 'end']
  for (let at = 0; at < 40; at++) {
    const choice = random()
    // About 60% of the statements are messages, 10% notes, 15% block starts and 15% block ends. An
    // end is possible only while a block is open; otherwise that share starts a block, too. Sender
    // and receiver are picked independently, so messages to oneself occur.
    if (choice < 0.6)
      lines.push(
        `${randomName()}${pick(['->>', '-->>+', '-x', '->>()', '<<->>', '-|/'])}${randomName()}: ${randomText()}`,
      )
    else if (choice < 0.7)
      lines.push(`note ${pick(['over', 'left of', 'right of'])} ${randomName()}: ${randomText()}`)
    else if (choice < 0.85 || openBlocks.length === 0) {
      openBlocks.push(pick(['loop', 'alt', 'par', 'critical', 'rect', 'break']))
      // The text after `rect` is read as its color, so it gets a color name instead of a random
      // text.
      lines.push(`${openBlocks.at(-1)} ${openBlocks.at(-1) === 'rect' ? 'aqua' : randomText()}`)
    } else {
      openBlocks.pop()
      lines.push('end')
    }
  }
  return [...lines, ...openBlocks.map(() => 'end')]
}

it('random diagrams are drawn within their bounds, with all rows in the right order', () => {
  for (const seed of seeds(60)) {
    // The same generator creates the diagram and then decides about the width limit, so the seed
    // alone reproduces both.
    const random = randomFrom(seed)
    const { svg, width, height } = renderLines(
      randomDiagram(random),
      {},
      random() < 0.3 ? { maxWidth: 350 } : {},
    )
    const hint = `SEED=${seed}`
    expect(svg, hint).not.toMatch(/NaN|Infinity|undefined/)
    // Rectangles have coordinates inside the translated group. Adding the offset makes them
    // comparable with the size of the whole drawing, whose top left corner is 0,0.
    const [dx, dy] = /translate\(([\d.-]+),([\d.-]+)\)/.exec(svg)!.slice(1).map(Number)
    for (const [tag] of svg.matchAll(/<rect [^>]*>/g)) {
      const [x, y, w, h] = numbers(tag, 'x', 'y', 'width', 'height')
      expect(Math.min(x! + dx!, y! + dy!, w!, h!), `${hint} ${tag}`).toBeGreaterThanOrEqual(0)
      expect(x! + dx! + w!, `${hint} ${tag}`).toBeLessThanOrEqual(width)
      expect(y! + dy! + h!, `${hint} ${tag}`).toBeLessThanOrEqual(height)
    }
    // Takes the y of the starting point of each message. The paths are in source order, so a
    // message that is drawn above an earlier one breaks the sorting. The comparison function is
    // needed because `sort` compares numbers as strings by default.
    const rows = messagePaths(svg).map(d => Number(/,([\d.-]+)/.exec(d!)![1]))
    expect(rows, hint).toEqual([...rows].sort((a, b) => a - b))
  }
})
