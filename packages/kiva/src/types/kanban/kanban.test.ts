/*
 * Checks the kanban type from its text to its SVG. The parser tests read the columns and cards of
 * the model or compare the code and message of an error, while the drawing tests render whole
 * diagrams and look at sizes, links and pieces of markup. Expected sizes are written as sums of
 * column widths, gaps and padding, so they change with the constants of the layout.
 */
import { describe, expect, it } from 'vitest'
import { parse } from '../../index.ts'
import { seeds } from '../../testing/random.ts'
import { errorOf, randomText, renderDiagram, svgFaults } from '../../testing/renderDiagram.ts'
import type { KanbanModel } from './kanbanModel.ts'

const modelOf = (text: string) => parse(text) as unknown as KanbanModel
const boardWithCardData = (data: string) => `kanban\nTodo\n  a[A card]@{${data}}`
const cardOf = (text: string) => modelOf(text).sections[0]!.items[0]!

describe('the parser', () => {
  it('reads columns and their cards, regardless of how far the cards are indented', () => {
    const { sections } = modelOf('kanban\n\n  Todo  \n      [a]\n    b\n\n  Done\n')
    expect(sections.map(({ label, items }) => [label, items.map(item => item.label)])).toEqual([
      ['Todo', ['a', 'b']],
      ['Done', []],
    ])
  })

  it('keeps text in parentheses and brackets in the names of columns and cards', () => {
    const { sections } = modelOf(
      'kanban\nIn progress (2)\n  Fix it (urgent)@{ ticket: 42 }\n  Ask (@ben)\n  Fix it [@ben]@{ ticket: 43 }\n  a[Part (2)]@{ ticket: 44 }',
    )
    expect(sections).toMatchObject([
      {
        label: 'In progress (2)',
        items: [
          { label: 'Fix it (urgent)', ticket: '42' },
          { label: 'Ask (@ben)' },
          { label: 'Fix it [@ben]', ticket: '43' },
          { label: 'Part (2)', ticket: '44' },
        ],
      },
    ])
  })

  // Details without a line break are parsed as a YAML mapping in braces, others as they are. Falsy
  // values are skipped, so `ticket: 0` leaves no ticket, and a second `@{` block continues the
  // first one.
  it.each([
    ['ticket: 42', { ticket: '42' }],
    ['\n  priority: High\n  label: Other\n', { priority: 'High', label: 'Other' }],
    ["assigned: 'Ann', icon: bell, other: 1", { assigned: 'Ann', icon: 'bell' }],
    ['assigned: [Ann, Ben], ticket: 0', { assigned: 'Ann,Ben' }],
    ['label: "two\n     lines"', { label: 'two<br/>lines' }],
    ['ticket: 1}@{, assigned: x', { ticket: '1', assigned: 'x' }],
    ['shape: rect', {}],
  ])('reads the details %j', (data, details) => {
    expect(cardOf(boardWithCardData(data))).toEqual({ id: 'a', level: 2, label: 'A card', ...details })
  })

  it.each([
    [boardWithCardData('a: ['), 'syntax', 'Metadata of "a" is not valid YAML. '],
    [boardWithCardData('shape: Rect'), 'semantic', 'No such shape: Rect. Shape names should be lowercase.'],
    ['kanban\n  A\n b\n  c', 'semantic', 'Items without section detected, found section ("b")'],
    ['kanban\nA@b', 'syntax', 'Lexical error on line 2.'],
    [boardWithCardData('a: ^'), 'syntax', 'Lexical error on line 3.'],
    [
      `${boardWithCardData('a: 1')} b`,
      'syntax',
      "Expecting 'SPACELINE', 'NL', 'EOF', 'SHAPE_DATA', got 'SPACELIST'",
    ],
  ])('rejects %j', (text, code, message) => {
    const error = errorOf(text)
    expect([error?.code, error?.type]).toEqual([code, 'kanban'])
    expect(error?.message).toContain(message)
  })

  // The model only remembers such a card as misplaced, and the next item causes the error. The
  // same text followed by another item is among the rejected ones above.
  it('accepts a card that is indented less than the columns if it is the last one', () => {
    expect(modelOf('kanban\n  A\n b').sections[0]!.items).toHaveLength(1)
  })
})

describe('the drawing', () => {
  it('has several rows of columns if necessary, and lets the columns fill the width', () => {
    const text = 'kanban\nA\nB\nC\nD'
    // Four columns of 200 with a gap of 12 after each except the last, plus a padding of 8 on both
    // sides, make 852.
    expect(renderDiagram(text).width).toBe(4 * 212 - 12 + 16)
    const { svg, width } = renderDiagram(text, { maxWidth: 500 })
    expect(width).toBe(500)
    // Of the 500, 484 remain without padding. Two columns of at least 200 fit, and share it as
    // (484 + 12) / 2 - 12 = 236. The second one starts at 8 + 236 + 12 = 256, and the second row
    // at 8 + 48 + 12 = 68.
    expect(svg.match(/translate\([\d.,]+\)"><rect width="236"/g)).toEqual([
      'translate(8,8)"><rect width="236"',
      'translate(256,8)"><rect width="236"',
      'translate(8,68)"><rect width="236"',
      'translate(256,68)"><rect width="236"',
    ])
  })

  it('only links tickets if the host allows it, and supports special characters in their names', () => {
    // The placeholder occurs twice to show that only the first one is replaced.
    const kanban = { ticketBaseUrl: 'https://tickets.example/#TICKET#?n=#TICKET#' }
    const options = { config: { kanban } }
    const { svg, links } = renderDiagram(boardWithCardData('ticket: "$&-1"'), options)
    expect(links).toEqual([{ id: 'a', href: 'https://tickets.example/$&-1?n=#TICKET#', internal: false }])
    expect(svg).toContain('?n=#TICKET#" target="_blank" rel="noopener"><text class="kiva-ticket"')
    expect(svg).toContain('fill="var(--_c)"')
    // The ticket stays plain text if links are turned off, if the URL has a scheme that isn't
    // allowed, or if no base URL is configured.
    const withoutLink = [
      renderDiagram(boardWithCardData('ticket: 1'), { ...options, links: false }),
      renderDiagram(boardWithCardData('ticket: 1'), {
        config: { kanban: { ticketBaseUrl: 'javascript:alert(#TICKET#)' } },
      }),
      renderDiagram(boardWithCardData('ticket: 1')),
    ]
    for (const plain of withoutLink) {
      expect(plain.links).toEqual([])
      expect(plain.svg).toMatch(/class="kiva-ticket" fill="var\(--_m\)"[^>]*>1</)
      expect(plain.svg).not.toContain('<a ')
    }
  })

  it('marks cards that have a high or low priority', () => {
    // Spaces around the priority and its case don't matter, but a priority without a stroke of its
    // own, such as "Medium", adds no class.
    const { svg } = renderDiagram(boardWithCardData('priority: " Very High "'))
    expect(svg).toContain('class="kiva-node kiva-card kiva-priority-very-high"')
    expect(svg).toContain('stroke="var(--kiva-critical,#e45756)" stroke-width="3"')
    expect(renderDiagram(boardWithCardData('priority: Medium')).svg).not.toContain('kiva-priority')
  })

  it("shows the ticket above the assigned person if they don't fit on one line", () => {
    const heightOf = (data: string) => renderDiagram(boardWithCardData(data)).height
    const oneLineHeight = heightOf('ticket: MC-1')
    // Side by side, only the taller of the two texts counts. If they don't fit into the 164 that a
    // column of 200 leaves for text, their heights are added.
    expect(heightOf('ticket: MC-1, assigned: Ann')).toBe(oneLineHeight)
    expect(heightOf('ticket: MC-1, assigned: Someone with a name')).toBeGreaterThan(oneLineHeight)
  })

  it('has columns that are wide enough for their formulas', () => {
    const math = () => ({ width: 300, height: 20, svg: '<g/>' })
    // The formula needs 300 plus 36 for the margins of the card and its text, which is more than
    // the default width of 200.
    expect(renderDiagram('kanban\nA\n  $$x$$', { math }).width).toBe(336 + 16)
  })

  it("has no faults for any text that isn't rejected", () => {
    const pieces = ['a', '[b]', '@{', '}', '"', '\n', ' ', '\n  c', 'ticket: 1', ',', '::icon(x)', ':::', '[']
    for (const seed of seeds(300)) {
      const text = randomText(seed, 'kanban\nr\n', pieces)
      // Rejected texts are skipped. The text is also the message of the assertion, so a failure
      // shows which input caused it. The small maximum width leaves columns of only 84 unless a
      // formula needs more, so labels have to wrap.
      if (!errorOf(text)) expect(svgFaults(renderDiagram(text, { maxWidth: 100 }).svg), text).toEqual([])
    }
  })
})
