/*
 * Tests mind maps from their text to the finished SVG. Tables of short texts pin down which nodes
 * the parser returns and which errors it reports, and further tests check the tree, the sides of
 * the branches, the icons and the switch to a list. The last two build random texts: one lays out
 * the measured boxes directly and compares them in pairs, the other looks for faults in the
 * rendered SVG.
 */
import { describe, expect, it } from 'vitest'
import { fallbackMeasurer } from '../../drawing/widths.ts'
import { parse } from '../../index.ts'
import { resolveDrawingSettings } from '../../svg/drawingSettings.ts'
import { seeds } from '../../testing/random.ts'
import { errorOf, randomText, renderDiagram, svgFaults } from '../../testing/renderDiagram.ts'
import { layoutMindmapAsList, layoutMindmapAsTree } from './layoutMindmap.ts'
import { measureMindmap } from './measureMindmap.ts'
import type { MindmapModel } from './mindmapModel.ts'

/**
 * The cast gives the tests access to the nodes, which the result type of `parse` doesn't offer
 * directly.
 */
const modelOf = (text: string) => parse(text) as unknown as MindmapModel
const nodeFieldsOf = (text: string) =>
  modelOf(text).nodes.map(({ level, nodeId, descr, type }) => [level, nodeId, descr, type])

describe('the parser', () => {
  // Each expected node consists of level, id, label and type. The types are 0 for no brackets or
  // unknown ones, 1 for a rounded rectangle, 2 for a rectangle, 3 for a circle, 4 for a cloud, 5
  // for a bang and 6 for a hexagon. Spaces before a bracket remain in the id, as in `id `.
  it.each([
    [
      'mindmap\n  root((Root))\n    A\n    B',
      [
        [0, 'root', 'Root', 3],
        [2, 'A', 'A', 0],
        [2, 'B', 'B', 0],
      ],
    ],
    ['mindmap root', [[0, 'root', 'root', 0]]],
    ['mindmap\n[Text]', [[0, 'Text', 'Text', 2]]],
    ['mindmap\nid [Text]', [[0, 'id ', 'Text', 2]]],
    ['mindmap\nid(Text)', [[0, 'id', 'Text', 1]]],
    ['mindmap\nid ("Text")', [[0, 'id ', 'Text', 1]]],
    ['mindmap\nid ((Text))', [[0, 'id ', 'Text', 3]]],
    ['mindmap\nSearch (web)', [[0, 'Search (web)', 'Search (web)', 0]]],
    ['mindmap\n网页 (旧) 和 (-5 %)', [[0, '网页 (旧) 和 (-5 %)', '网页 (旧) 和 (-5 %)', 0]]],
    ['mindmap\nAdd tests [P1]', [[0, 'Add tests [P1]', 'Add tests [P1]', 0]]],
    ['mindmap\nFix (bug) [a (b)] soon', [[0, 'Fix (bug) [a (b)] soon', 'Fix (bug) [a (b)] soon', 0]]],
    [
      'mindmap\nMy root\n id [Text]\n my id["Text"]',
      [
        [0, 'My root', 'My root', 0],
        [1, 'id ', 'Text', 2],
        [1, 'my id', 'Text', 2],
      ],
    ],
    ['mindmap root [Text]', [[0, 'root ', 'Text', 2]]],
    ['mindmap\nA[f(x) {y} - part 2)]  ', [[0, 'A', 'f(x) {y} - part 2)', 2]]],
    ['mindmap\nA["f(x)"]', [[0, 'A', 'f(x)', 2]]],
    ['mindmap\nA["`f(x)`"]', [[0, 'A', 'f(x)', 2]]],
    ['mindmap\nA ::icon(b)', [[0, 'A ::icon', 'b', 1]]],
    ['mindmap\n(text(', [[0, 'text', 'text', 4]]],
    ['mindmap\n[text)', [[0, 'text', 'text', 2]]],
    ['mindmap\n(-"text"-)', [[0, 'text', 'text', 0]]],
    ['mindmap\n(-text-)', [[0, 'text-', 'text-', 0]]],
    ['mindmap\n))a((', [[0, 'a', 'a', 5]]],
    ['mindmap\n{{a}}', [[0, 'a', 'a', 6]]],
    ['mindmap\nmindmapping', [[0, 'mindmapping', 'mindmapping', 0]]],
    ['mindmap\n\n', []],
  ])('parses %j', (text, nodes) => {
    expect(nodeFieldsOf(text)).toEqual(nodes)
  })

  it('ignores empty lines, comments and trailing spaces', () => {
    const plain = nodeFieldsOf('mindmap\n  root\n    [A]\n      B')
    // Without the line of `[A2]`, this has the same three nodes as the plain text. With it there
    // are four, which shows that a comment behind a node doesn't remove the node.
    const loose = 'mindmap  \n\n  \t\n  root\n\n\n    [A]  \n %% note\n\n\n    [A2] %% why\n\n      B\n\n  \n'
    expect(nodeFieldsOf(loose.replace('    [A2] %% why\n', ''))).toEqual(plain)
    expect(nodeFieldsOf(loose)).toHaveLength(4)
  })

  // The expected tokens depend on what has been read. In the two rows with a second `mindmap`,
  // 'SPACELIST' is missing from the list if the line has already begun with an indentation.
  it.each([
    ['mindmap', "Expecting 'SPACELINE', 'SPACELIST', 'ICON', 'CLASS', 'NODE_DSTART', 'NODE_ID', got 'EOF'"],
    ['mindmap\nA(f(x))', "Expecting 'SPACELINE', 'NL', 'EOF', got 'NODE_ID'"],
    ['mindmap\nA[x] ::icon(fa fa-book)', "Expecting 'SPACELINE', 'NL', 'EOF', got 'SPACELIST'"],
    ['mindmap\nFix (bug) ["urgent"]', "Expecting 'SPACELINE', 'NL', 'EOF', got 'NODE_DSTART'"],
    ['mindmap\nA["a" b]', "Expecting 'NODE_DEND', got 'NODE_DESCR'"],
    ['mindmap\nA[""]', "Expecting 'NODE_DESCR', got 'NODE_DEND'"],
    ['mindmap\nA((b', "Expecting 'NODE_DEND', got '1'"],
    [
      'mindmap\n a\n  mindmap',
      "Expecting 'SPACELINE', 'NL', 'EOF', 'ICON', 'CLASS', 'NODE_DSTART', 'NODE_ID', got 'MINDMAP'",
    ],
    [
      'mindmap\na\nmindmap',
      "Expecting 'SPACELINE', 'NL', 'EOF', 'SPACELIST', 'ICON', 'CLASS', 'NODE_DSTART', 'NODE_ID', got 'MINDMAP'",
    ],
    ['mindmap\na\n  }b', 'Lexical error on line 3. Unrecognized text.\n  }b\n--^'],
    ['mindmap\n  a\n  B', 'There can be only one root. No parent could be found for ("B")'],
  ])('rejects %j', (text, message) => {
    expect(errorOf(text)?.message).toContain(message)
  })
})

describe('a mind map', () => {
  it('adds each node to the nearest earlier node that is indented less, and numbers the branches of the root', () => {
    // The root is indented by 2, so the levels are 0, 4, 2, 3 and 2. `b` closes `a`, because 4 is
    // not less than 2, and becomes a child of the root, as does `d` after `c`.
    const { nodes } = modelOf('mindmap\n  root\n      a\n    b\n     c\n    d')
    expect(nodes.map(({ children }) => children.map(child => child.descr))).toEqual([
      ['a', 'b', 'd'],
      [],
      ['c'],
      [],
      [],
    ])
    // Twelve branches of two nodes each follow the root, so branch `n8` is at index 1 + 2 * 8 =
    // 17. There are eleven sections, so `n11` and its child start again at 0.
    const manyBranches = modelOf(
      `mindmap\nr\n${Array.from({ length: 12 }, (_, at) => ` n${at}\n  x\n`).join('')}`,
    )
    expect(manyBranches.nodes.slice(-2).map(({ section }) => section)).toEqual([0, 0])
    expect(manyBranches.nodes[17]!.section).toBe(8)
  })

  it('has branches on both sides, with similar heights', () => {
    // The four children make `a` about as high as several single nodes, so the other three
    // branches share the opposite side.
    const { svg } = renderDiagram(`mindmap\nr((r))\n a\n${'  x\n'.repeat(4)} b\n c\n d`)
    // Reads the position of the node itself, not the shift of the whole drawing. A positive x is
    // on the right of the root, a negative one on the left.
    const sideOf = (id: string) =>
      Math.sign(Number(new RegExp(`data-id="${id}" transform="translate\\(([-\\d.]+)`).exec(svg)![1]))
    expect(['a', 'b', 'c', 'd'].map(sideOf)).toEqual([1, -1, -1, -1])
  })

  it('only shows icons that the host has', () => {
    const text = 'mindmap\nr\n a\n ::icon(known)\n :::urgent & <b>\n b\n ::icon(other)'
    // The host draws `known` only, so `other` must leave no icon in the SVG.
    const { svg } = renderDiagram(text, { icons: name => (name === 'known' ? '<path d="M0,0"/>' : '') })
    expect(svg.match(/data-icon="\w+"/g)).toEqual(['data-icon="known"'])
    // Signs that can't be part of a class name are dropped, so `urgent & <b>` becomes two classes.
    expect(svg).toContain('class="kiva-node kiva-shape-text urgent b"')
    expect(renderDiagram(text).svg).not.toContain('data-icon')
  })

  it('becomes a list if there is little space', () => {
    const text = `mindmap\nroot((Root))\n a${' long'.repeat(9)}\n  [b]\n c${' long'.repeat(9)}`
    const wide = renderDiagram(text)
    const list = renderDiagram(text, { maxWidth: 400 })
    expect(list.width).toBeLessThan(Math.min(wide.width, 400))
    // In the tree, this root is a circle. The pill therefore shows that the list was drawn.
    expect(list.svg).toContain('kiva-shape-stadium kiva-root')
    // Without the automatic direction, the tree is kept even if it is too wide. The next line
    // checks that 640 is enough space for it.
    expect(renderDiagram(text, { maxWidth: 400, autoDirection: false }).svg).toBe(wide.svg)
    expect(renderDiagram(text, { maxWidth: 640 }).svg).toBe(wide.svg)
  })

  it('draws circles with children as pills in a list, because lines start at their bottom', () => {
    const text = 'mindmap\nA\n  b((B))\n    C\n  d((D))'
    // The shapes are in the order of the SVG, where the root comes last: `b`, `C`, `d`, `A`.
    const shapes = (options?: object) =>
      Array.from(renderDiagram(text, options).svg.matchAll(/kiva-shape-(\w+)/g), ([, shape]) => shape)
    expect(shapes({ maxWidth: 100 })).toEqual(['stadium', 'text', 'circle', 'stadium'])
    expect(shapes()).toEqual(['circle', 'text', 'circle', 'stadium'])
  })

  it('never has overlapping nodes, neither around the root nor in a list', () => {
    // All pieces are indented further than the root, which has one space, so no random text is
    // rejected for a second root.
    const pieces = ['  a\n', '   [b b]\n', '    ((c))\n', '  {{d}}\n', '     e\n', '   ))f((\n']
    const options = { measurer: fallbackMeasurer, maxWidth: 300 }
    for (const seed of seeds(60)) {
      const model = modelOf(randomText(seed, 'mindmap\n root\n', pieces))
      // Both layouts get boxes of their own, because a list has other label widths and shapes, and
      // the layout sets the positions in the boxes.
      const measureNodes = (compact: boolean) =>
        measureMindmap(model, {}, options, resolveDrawingSettings(options), compact)
      for (const { boxes, edges } of [
        layoutMindmapAsTree(measureNodes(false)),
        layoutMindmapAsList(measureNodes(true)),
      ]) {
        // Each node except the root has one line to its parent.
        expect(edges.size).toBe(boxes.length - 1)
        for (const [index, a] of boxes.entries())
          for (const b of boxes.slice(index + 1)) {
            // `x` is the center of a box but `top` is its upper edge. Boxes with widths of 40 and
            // 60 are next to each other if their centers are at least 50 apart.
            const isNextTo = Math.abs(a.x - b.x) >= (a.w + b.w) / 2
            expect(isNextTo || a.top + a.h <= b.top || b.top + b.h <= a.top).toBe(true)
          }
      }
    }
  })

  it("has no faults for any text that isn't rejected", () => {
    const pieces = ['a', '(', '((', ')', '[', ']', '"', '`', '\n', ' ', '\n  b', '::icon(', ':::', '{{', '}}']
    for (const seed of seeds(300)) {
      const text = randomText(seed, 'mindmap\nr\n', pieces)
      // Many random texts have unbalanced brackets and are rejected, which is fine here. The text
      // is passed as the message, so that a failure shows which one caused it.
      if (!errorOf(text)) expect(svgFaults(renderDiagram(text, { maxWidth: 100 }).svg), text).toEqual([])
    }
  })
})
