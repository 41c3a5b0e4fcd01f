/*
 * Checks packets from text to drawing. Tables cover how fields are split into rows and which
 * messages faulty fields cause; the other tests render whole diagrams and read positions, sizes
 * and labels back from the SVG. Most expected numbers follow from bits of 32 pixels, gaps of 5 and
 * a padding of 8, so a change to such a default shows up in many places. Random texts finally look
 * for faults that no fixed example covers.
 */
import { describe, expect, it } from 'vitest'
import { parse } from '../../index.ts'
import { seeds } from '../../testing/random.ts'
import { errorOf, randomText, renderDiagram, svgFaults } from '../../testing/renderDiagram.ts'
import type { PacketModel } from './packetDiagramModel.ts'

const modelOf = (fields: string, packet = {}) =>
  parse(`packet\n${fields}`, { config: { packet } }) as unknown as PacketModel

/** Returns each part of a field as "start-end bits", with a bar between rows. */
const rowsText = ({ rows }: PacketModel) =>
  rows.map(row => row.map(({ start, end, bits }) => `${start}-${end} ${bits}`).join(', ')).join(' | ')

it.each([
  ['0-15: "a"\n16-31: "b"', {}, '0-15 16, 16-31 16'],
  ['+8: "a"\n8: "b"\n+2: "c"', {}, '0-7 8, 8-8 1, 9-10 2'],
  ['0-47: "long"\n48: "b"', {}, '0-31 31 | 32-47 15, 48-48 1'],
  ['0-15: "a"', { bitsPerRow: 7.9 }, '0-6 6 | 7-13 6 | 14-15 1'],
  ['0-15: "a"', { bitsPerRow: 0 }, '0-15 16'],
  ['packet', undefined, undefined],
])('splits %j into rows', (fields, config, expected) => {
  if (expected === undefined) expect(errorOf(`packet\n${fields}`)?.code).toBe('syntax')
  else expect(rowsText(modelOf(fields, config))).toBe(expected)
})

// In the last entry, `0` is a complete number by itself, so the parser finds a second `0` where it
// needs the colon.
it.each([
  ['0-7: "a"\n9-15: "b"', 'Packet block 9 - 15 is not contiguous. It should start from 8.'],
  ['0-7: "a"\n9: "b"', 'Packet block 9 - 9 is not contiguous. It should start from 8.'],
  ['0-7: "a"\n8-4: "b"', 'Packet block 8 - 4 is invalid. End must be greater than start.'],
  ['+0: "a"', 'Packet block 0 is invalid. Cannot have a zero bit field.'],
  ['0-7 "a"', 'Expecting token of type \':\' but found `"a"`.'],
  ['0-: "a"', "Expecting token of type 'INT' but found `:`."],
  ['"a"', 'Expecting a field, a title, or a line break but found `"a"`.'],
  ['007: "a"', "Expecting token of type ':' but found `0`."],
])('rejects %j', (fields, message) => {
  expect(errorOf(`packet\n${fields}`)?.message).toContain(message)
})

describe('the drawing', () => {
  const boxes = (svg: string) =>
    [...svg.matchAll(/data-id="([\d-]+)"><rect x="([^"]*)" y="([^"]*)" width="([^"]*)"/g)].map(
      ([, id, ...numbers]) => [id, ...numbers.map(Number)],
    )

  // 16 bits take 16 * 32 - 5 = 507 pixels, and the second box starts at 8 + 512 = 520. Boxes begin
  // at 22 because 14 pixels for the bit numbers follow the padding.
  it('has a box for each part of a field, and the title below the boxes', () => {
    const { svg, width, height } = renderDiagram('packet\ntitle R&D\n0-15: "a"\n16-47: "b"')
    expect(boxes(svg)).toEqual([
      ['0-15', 8, 22, 507],
      ['16-31', 520, 22, 507],
      ['32-47', 8, 73, 507],
    ])
    expect([width, height]).toEqual([1035, 149])
    expect(svg).toContain('y="134.6">R&amp;D<')
  })

  // Bits 0-7 move to column 32 - 8 = 24, which is x = 8 + 24 * 32 = 776. Without numbers, no space
  // is kept above the row, so y is just the padding.
  it('can show the first bit on the right, and hide the numbers of bits', () => {
    const { svg } = renderDiagram('packet\n0-7: "a"\n8: "b"', {
      config: { packet: { bitOrder: 'descending', showBits: false } },
    })
    expect(boxes(svg)).toEqual([
      ['0-7', 776, 8, 251],
      ['8-8', 744, 8, 27],
    ])
    expect(svg).not.toContain('kiva-packet-bits')
  })

  it('has shorter rows if there is little space, and joins split fields before it splits them again', () => {
    const text = 'packet\n0-39: "a long label for this field"\n40-47: "b"'
    const narrow = renderDiagram(text, { maxWidth: 300 })
    // Rows of 8 bits keep the full 32 pixels per bit: 8 * 32 - 5 + 2 * 8 = 267.
    expect(narrow.width).toBe(267)
    expect(boxes(narrow.svg).map(([id]) => id)).toEqual(['0-7', '8-15', '16-23', '24-31', '32-39', '40-47'])
    expect(renderDiagram(text, { maxWidth: 300, autoDirection: false }).width).toBe(1035)
  })

  it("shrinks, truncates or omits labels that don't fit", () => {
    const { svg } = renderDiagram('packet\n0-2: "Congestion window"\n3: "窗口大小"', {
      config: { packet: { rowHeight: 8 } },
    })
    // The long label would fit at size 9, which is taller than the row of 8, so it is omitted. The
    // other one is cut at size 8, which still fits. The pattern excludes digits to skip the bit
    // numbers.
    expect(svg.match(/<text[^>]*>[^\d<]+<\/text>/g)).toEqual([
      '<text x="117.5" y="28.8" font-size="8">窗…</text>',
    ])
    expect(renderDiagram('packet\n0-2: "Congestion window"').svg).toContain(
      'font-size="9">Congestion window<',
    )
  })

  it('ends after 10,000 rows', () => {
    // 10,000 rows of 32 bits end at bit 319,999, and the second field is dropped without an error.
    const { rows } = modelOf('0-999999: "x"\n+9: "y"')
    expect([rows.length, rows.at(-1)!.at(-1)!.end]).toEqual([10_000, 319_999])
    // A number of 400 digits becomes `Infinity`, so only the row limit ends the loop.
    expect(rowsText(modelOf(`0-${'9'.repeat(400)}: "x"`)).startsWith('0-31 31 | ')).toBe(true)
  })

  it('is rejected at any width if it would be too long', () => {
    const text = `packet\n0-319999: "${'word '.repeat(9000)}"`
    for (const maxWidth of [0, 340])
      expect(() => renderDiagram(text, { maxWidth })).toThrow('Diagram output is longer than the limit')
  })

  it("has no faults for any text that isn't rejected", () => {
    // Fields with `+` are contiguous after any other field, while `0-3` is only valid as the first
    // one.
    const pieces = ['+3: "a"\n', '+40: "b"\n', '0-3: "c"\n', '0', '-', '+', ': ', '"x"', '\n', 'title t\n']
    for (const seed of seeds(300)) {
      const text = randomText(seed, 'packet\n', [...pieces, ...pieces.slice(0, 2)])
      if (errorOf(text)) continue
      for (const maxWidth of [0, 200])
        expect(svgFaults(renderDiagram(text, { maxWidth }).svg), text).toEqual([])
    }
  })
})
