/*
 * Checks swimlane diagrams by what ends up in the drawing. Apart from two tests that call
 * layoutLanes and laneBoundaryPoint directly, each one writes a diagram as text, renders it with
 * the fallback measurer and examines the SVG. Some pick numbers out of it with regular
 * expressions, which ties them to the order of elements and attributes there. Others pass it to
 * readDrawing for lines, labels and items, or to lineFaults and textFaults, whose lists have to be
 * empty or free of certain words. The tests share only constants and helper functions, so they can
 * run in any order.
 */
import { expect, it } from 'vitest'
import { fallbackMeasurer } from '../../drawing/widths.ts'
import { render } from '../../index.ts'
import {
  type LayoutLink,
  type LayoutNode,
  newLayoutLink,
  newLayoutNode,
} from '../../layout/cluster/clusterLayoutTypes.ts'
import { parsePathData, polylineCrossesBox } from '../../svg/polyline.ts'
import { agentDiagram } from '../../testing/agentDiagrams.ts'
import { cpuTime } from '../../testing/cpuTime.ts'
import { lineFaults } from '../../testing/lineFaults.ts'
import { randomFrom, seeds } from '../../testing/random.ts'
import { readDrawing } from '../../testing/readDrawing.ts'
import { textFaults } from '../../testing/textFaults.ts'
import { layoutLanes } from './layoutLanes.ts'
import { laneBoundaryPoint } from './nestedGroups.ts'

const OPTIONS = { nodeSep: 40, edgeSep: 16, rankSep: 48, portSep: 20 }
/**
 * The header has no direction here, so these diagrams get the default one. Tests that depend on a
 * direction write the header themselves.
 */
const svgOf = (...lines: string[]) =>
  render(['swimlane-beta', ...lines].join('\n'), { measurer: fallbackMeasurer }).svg

/**
 * What x and y mean depends on where a box comes from: those read from the SVG have their top left
 * corner there, those from the layout their center. The two kinds can't be compared with each
 * other.
 */
interface Box {
  x: number
  y: number
  w: number
  h: number
}
/**
 * Only finds a lane if its rect follows directly after the opening tag and has x, y, width and
 * height in this order. Sorting by x gives the order from left to right, which tells lanes apart
 * only if they are columns.
 */
const laneBoxes = (svg: string): Box[] =>
  [...svg.matchAll(/kiva-lane"[^>]*><rect x="(\S+)" y="(\S+)" width="(\S+)" height="(\S+)"/g)]
    .map(match => {
      const [x, y, w, h] = match.slice(1).map(Number) as [number, number, number, number]
      return { x, y, w, h }
    })
    .sort((a, b) => a.x - b.x)

// A is in no subgraph, while B, C and D are, so two written lanes become three drawn ones.
it('places lanes next to each other, with an extra one for nodes outside of all lanes', () => {
  const lanes = laneBoxes(
    svgOf('A --> B', 'subgraph One', 'B --> C', 'end', 'subgraph Two', 'direction LR', 'D', 'end'),
  )
  expect(lanes).toHaveLength(3)
  // One distinct pair of y and height means that all lanes start and end at the same level.
  expect(new Set(lanes.map(({ y, h }) => `${y} ${h}`)).size).toBe(1)
  lanes.slice(1).forEach((lane, i) => {
    // The index i counts from the second lane, so lanes[i] is the one to the left of it. Its right
    // border has to be where this lane begins, with less than 0.05 between them for rounding.
    expect(lane.x).toBeCloseTo(lanes[i]!.x + lanes[i]!.w, 1)
  })
})

it('rotates titles if lanes are rows', () => {
  const rows = render('swimlane-beta LR\nsubgraph One [Title]\nA --> B\nend', {
    measurer: fallbackMeasurer,
  }).svg
  expect(rows).toMatch(/<g transform="rotate\(-90 [^)]*\)"><text[^>]*>Title/)
})

it('finds the point at which a line from the center of a box crosses its border', () => {
  const box = { x: 0, y: 0, w: 100, h: 40 }
  // A target in the center gives no direction, so this fixes which border is taken: the bottom one
  // for a box of 100 by 40, and the right one, at 20 / 2 = 10, once the box is narrower than it is
  // high.
  expect(laneBoundaryPoint(box, { x: 0, y: 0 })).toEqual([0, 20])
  expect(laneBoundaryPoint(box, { x: 100, y: 0 })).toEqual([50, 0])
  expect(laneBoundaryPoint({ ...box, w: 20 }, { x: 0, y: 0 })).toEqual([10, 0])
})

/** Returns random lanes with nodes in them, and edges between any two nodes. */
function randomLanes(seed: number) {
  // All choices come from this one sequence, so the order of the calls decides which diagram
  // belongs to a seed. An additional call in between changes everything that is chosen after it.
  const random = randomFrom(seed)
  const randomBelow = (max: number) => Math.floor(random() * max)
  // Gives 1 to 4 lanes and 3 to 16 nodes.
  const [lanes, nodes] = [1 + randomBelow(4), 3 + randomBelow(14)]
  // The lanes have to come first in the array, because parents and the ends of links are indexes
  // into it: with 3 lanes, 0 to 2 are lanes and the first node is 3.
  const boxes: LayoutNode[] = Array.from({ length: lanes }, () => ({
    ...newLayoutNode(0, 0),
    isGroup: true,
    padX: 20,
    padTop: 40,
    padBottom: 20,
    minW: randomBelow(200),
  }))
  // A lane is chosen for each node independently, so some lanes may stay empty. Nodes are 40 to
  // 139 wide and 30 to 69 high.
  for (let i = 0; i < nodes; i++)
    boxes.push({ ...newLayoutNode(40 + randomBelow(100), 30 + randomBelow(40)), parent: randomBelow(lanes) })
  // There are at least as many links as nodes, but fewer than twice as many. Both ends are drawn
  // independently, so a link may lead back to its own node, and several may connect the same two.
  // Adding `lanes` keeps the ends from being lanes.
  const links = Array.from({ length: nodes + randomBelow(nodes) }, (): LayoutLink => {
    const labeled = random() < 0.3
    const link = newLayoutLink(lanes + randomBelow(nodes), lanes + randomBelow(nodes))
    return { ...link, minlen: 1, labelW: labeled ? 40 : 0, labelH: labeled ? 20 : 0 }
  })
  const direction = (['TB', 'BT', 'LR', 'RL'] as const)[randomBelow(4)]!
  return { boxes, links, lanes, direction }
}

it.each(seeds(200))(
  "nodes don't overlap, and edges with a separate route don't cross any node (seed %i)",
  seed => {
    const { boxes, links, lanes, direction } = randomLanes(seed)
    // The layout writes positions into the boxes and routes into the links that it is given, which
    // is why both are read again below. Only the size of the whole drawing is returned.
    const { width, height } = layoutLanes(boxes, links, direction, OPTIONS, false)
    const items = boxes.slice(lanes)
    // Positions are centers, so two boxes are apart if twice the distance of their centers is at
    // least the sum of their sizes. Widths of 40 and 60 need centers 50 apart: 100 >= 100, so
    // boxes that touch pass. As everything is doubled, a room of 0.01 permits an overlap of 0.005.
    const isApart = (a: Box, b: Box, room = 0) =>
      Math.abs(a.x - b.x) * 2 >= a.w + b.w - room || Math.abs(a.y - b.y) * 2 >= a.h + b.h - room
    items.forEach((a, i) => {
      const lane = boxes[a.parent]!
      // A node is inside its lane if its center is off by no more than half the difference of
      // their sizes. In a lane 200 wide, a node 100 wide may be 50 away from the center.
      expect(Math.abs(a.x - lane.x) * 2).toBeLessThanOrEqual(lane.w - a.w + 0.01)
      expect(Math.abs(a.y - lane.y) * 2).toBeLessThanOrEqual(lane.h - a.h + 0.01)
      for (const b of items.slice(i + 1)) expect(isApart(a, b, 0.01)).toBe(true)
    })
    for (const { src, dst, route } of links) {
      if (src === dst) continue
      // A route has three numbers for each point: x, y and a third one that isn't a coordinate.
      // Each leg takes six, so that it begins with the point at which the one before ends. A route
      // of 4 points has 12 numbers and 3 legs.
      const legs = Array.from({ length: route.length / 3 - 1 }, (_, i) => route.slice(i * 3, i * 3 + 6))
      for (const [x, y] of [route.slice(0, 2), route.slice(-3)] as [number, number][])
        expect(x >= 0 && x <= width && y >= 0 && y <= height).toBe(true)
      // Only separate routes have both horizontal and vertical parts.
      if (new Set(route.filter((_, i) => i % 3 === 2)).size < 2) continue
      for (const [x0, y0, , x1, y1] of legs as [number, number, number, number, number][]) {
        // A leg becomes a box without width or height if it is straight, so the same comparison
        // works for it. It may touch the border of a node, but not enter it.
        const leg = { x: (x0 + x1) / 2, y: (y0 + y1) / 2, w: Math.abs(x1 - x0), h: Math.abs(y1 - y0) }
        boxes.forEach((box, index) => {
          // Lanes are left out because edges have to pass through them, and the two ends because
          // the edge touches them.
          if (index >= lanes && index !== src && index !== dst) expect(isApart(leg, box)).toBe(true)
        })
      }
    }
  },
)

it('no edge runs along the border of a group', () => {
  const lanes = ['Dev\nfix --> push', 'CI\nsubgraph Checks\nlint --> test\nend', 'Ops\ndeploy']
  const text = `swimlane-beta TD\n${lanes.map(lane => `subgraph ${lane}\nend`).join('\n')}\npush --> lint\ntest -->|red| fix`
  const { svg } = render(text, { measurer: fallbackMeasurer })
  // If either pattern finds nothing, reading its result throws, so the test can't pass without a
  // group and an edge. The y of the border is compared as text with what follows a comma in the
  // path.
  const top = /data-id="Checks"><rect x="\S+" y="([\d.]+)"/.exec(svg)![1]!
  expect(/data-id="L_push_lint_0"[^>]*><path d="([^"]*)"/.exec(svg)![1]).not.toContain(`,${top}`)
})

it('on a phone, no edge runs along the border between two lanes', () => {
  const text = agentDiagram('swimlane', 154)
  const { svg } = render(text, { measurer: fallbackMeasurer, maxWidth: 358 })
  const borders = laneBoxes(svg).map(({ x }) => x)
  // Points are x and y in turn, so an even index is an x, and the same x two places later means a
  // vertical part. After the last point there is nothing to compare with, so that one never
  // matches.
  const onBorder = readDrawing(svg, fallbackMeasurer).lines.filter(({ points }) =>
    points.some(
      (x, at) => at % 2 === 0 && x === points[at + 2] && borders.some(each => Math.abs(each - x) < 2),
    ),
  )
  // Comparing ids instead of a count makes a failure name the edges that are wrong.
  expect(onBorder.map(({ id }) => id)).toEqual([])
})

it('on a phone, an edge that leads back has enough space for its arrowhead', () => {
  const lanes = ['Dev\na[Write code] --> b[Open PR]', 'CI\nc[Run tests] --> d{Pass?}', 'Ops\ne[Deploy]']
  const edges = ['b --> c', 'd -->|no| a', 'd -->|yes| e']
  const text = ['swimlane-beta TD', ...lanes.map(lane => `subgraph ${lane}\nend`), ...edges].join('\n')
  const { svg } = render(text, { measurer: fallbackMeasurer, maxWidth: 358 })
  // Takes the path of the line and the x at which the path after it, the arrowhead, begins.
  const [, path, tip] = /data-id="L_d_a_0"><path d="([^"]*)"\/><path[^>]* d="M([\d.]+)/.exec(svg)!
  const points = parsePathData(path!)
  // This is the first x that two points in a row share, so the first vertical part of the edge. It
  // has to be more than 8 away from the arrowhead, or the edge would seem to have no line before
  // it.
  const verticalPartX = points.find((x, at) => at % 2 === 0 && x === points[at + 2])!
  expect(Math.abs(verticalPartX - Number(tip))).toBeGreaterThan(8)
})

it('the title of a group in a lane is next to an edge that leaves the group at the top', () => {
  const bank = ['subgraph Bank', 'subgraph Checks', 'b --> c', 'end', 'end']
  const svg = render(['swimlane-beta LR', 'subgraph Shop', 'a', 'end', ...bank, 'b --> a'].join('\n'), {
    measurer: fallbackMeasurer,
  }).svg
  expect(lineFaults(svg, fallbackMeasurer)).toEqual([])
})

it.each([78, 108, 162])(
  'edges that leave a node are separate from those that enter it, in the large diagram of seed %i',
  seed => {
    const { svg } = render(agentDiagram('swimlane', seed, 40), { measurer: fallbackMeasurer })
    // Other faults are tolerated in diagrams this large. The words have to be those that
    // lineFaults uses, otherwise nothing would be tested here.
    expect(lineFaults(svg, fallbackMeasurer).join()).not.toMatch(/shared end|as one/)
  },
)

it.each([160, 310])('labels stay inside the lanes (seed %i)', seed => {
  const { svg } = render(agentDiagram('swimlane', seed, 12, true), { measurer: fallbackMeasurer })
  expect(lineFaults(svg, fallbackMeasurer).join()).not.toContain('cut off')
})

it("an edge with two arrowheads doesn't share its end with edges that have none there", () => {
  // At `a`, one edge has an arrowhead and two have none. Where such ends meet in the middle of a
  // side, separateEdgeEnds makes two groups of them and, if there is room and no edge is straight,
  // places these 5 before and 5 after the middle.
  const svg = svgOf('subgraph A', 'a <--> b', 'end', 'subgraph B', 'c', 'd', 'end', 'a --> c', 'a --> d')
  expect(lineFaults(svg, fallbackMeasurer).join()).not.toContain('shared end')
})

it("an edge back to a decision doesn't cross the outgoing edges", () => {
  const svg = svgOf('subgraph Shop', 'b{In stock?} -->|yes| c', 'b -->|no| d', 'd --> b', 'end')
  expect(lineFaults(svg, fallbackMeasurer)).toEqual([])
})

it.each(['TB', 'BT', 'LR', 'RL'])(
  'edges between lanes run from title to title, or past all nodes (%s)',
  direction => {
    const lanes = ['Shop', 'Bank', 'Post'].flatMap(lane => [
      `subgraph ${lane}`,
      `${lane}1 --> ${lane}2`,
      'end',
    ])
    // Lanes can be ends of edges too: these go from lane to lane, from a lane to a node, and from
    // a node to the lane that contains it.
    const edges = ['Shop --> Bank', 'Shop -->|parcel| Post', 'Post -->|bill| Shop1', 'Bank1 --> Bank']
    const text = [`swimlane-beta ${direction}`, ...lanes, ...edges].join('\n')
    const { svg } = render(text, { measurer: fallbackMeasurer })
    expect(lineFaults(svg, fallbackMeasurer)).toEqual([])
    const path = parsePathData(/data-id="L_Shop_Bank_0"[^>]*><path d="([^"]*)"/.exec(svg)![1]!)
    // The distance from the first point to the last shows that a visible line is left between two
    // neighboring lanes, not just a stub.
    expect(Math.hypot(path.at(-2)! - path[0]!, path.at(-1)! - path[1]!)).toBeGreaterThan(40)
  },
)

it("edges of groups in lanes don't run behind nodes", () => {
  const lanes = ['Dev\ncode --> push --> tag', 'Review\nread --> comment --> approve']
  const prod = 'subgraph Ops\nsubgraph Prod\ndb --> web\nend\nend'
  const text = [...lanes.map(lane => `subgraph ${lane}\nend`), prod, 'push --> Prod', 'Prod -->|alerts| code']
  const { svg } = render(`swimlane-beta LR\n${text.join('\n')}`, { measurer: fallbackMeasurer })
  expect(lineFaults(svg, fallbackMeasurer)).toEqual([])
})

it.each(['TB', 'LR'])(
  'an edge back to a group is separate from one that leaves the group (%s)',
  direction => {
    const lane = ['subgraph Build', 'code --> compile', 'end', 'compile --> test', 'test -->|red| Build']
    const text = [`swimlane-beta ${direction}`, 'subgraph Dev', ...lane, 'test -->|green| done', 'end']
    const { svg } = render(text.join('\n'), { measurer: fallbackMeasurer })
    expect(lineFaults(svg, fallbackMeasurer)).toEqual([])
  },
)

it.each(['TB', 'LR'])(
  "a node doesn't cover the arrowhead of an edge that comes from a group (%s)",
  direction => {
    const lane = [
      'subgraph Repair',
      'restart --> check --> scale',
      'end',
      'Repair --> report[Write a report]',
    ]
    const text = [`swimlane-beta ${direction}`, 'subgraph Ops', ...lane, 'end'].join('\n')
    const { lines, items } = readDrawing(render(text, { measurer: fallbackMeasurer }).svg, fallbackMeasurer)
    const [head] = lines.find(({ id }) => id === 'L_Repair_report_0')!.markers
    const { area } = items.find(({ id }) => id === 'report')!
    // The overlap in one direction is the smaller right minus the larger left, and negative if
    // there is a gap. Two boxes only overlap if both directions do, so the smaller value tells how
    // deep the arrowhead is in the node; less than 1 is accepted.
    const across = Math.min(head!.right, area.right) - Math.max(head!.left, area.left)
    const down = Math.min(head!.bottom, area.bottom) - Math.max(head!.top, area.top)
    expect(Math.min(across, down)).toBeLessThan(1)
  },
)

it.each([
  [
    'a node',
    'LR',
    ['subgraph Payment', 'card --> bank --> receipt', 'end', 'cart --> card', 'cart --> voucher --> receipt'],
  ],
  [
    'another group',
    'TB',
    ['subgraph Auth', 'login --> token', 'end', 'subgraph Orders', 'create --> pay', 'end'],
  ],
  [
    'the title of the lane',
    'LR',
    ['subgraph g [All that is checked before the first customer of a day comes]', 'a', 'end'],
  ],
  [
    'another group in the same group',
    'TB',
    [
      'subgraph Region',
      ...['East', 'West'].map(zone => `subgraph ${zone}\nweb${zone} --> db${zone}\nend`),
      'end',
      'balancer --> webEast',
      'balancer --> webWest',
      'dbEast -->|copies| dbWest',
    ],
  ],
  [
    'the node that it is connected to',
    'TB',
    ['monitor', 'subgraph Cluster', 'n1 --> n2', 'end', 'monitor -->|watches| Cluster'],
  ],
])("a group in a lane doesn't overlap %s", (_, direction, lane) => {
  // Each case only gives the content of the first lane. The second one is there so that a group
  // that grows too wide would have something to run into.
  const lanes = ['subgraph Shop', ...lane, 'end', 'subgraph Store', 'pack --> ship', 'end']
  const { svg } = render([`swimlane-beta ${direction}`, ...lanes].join('\n'), { measurer: fallbackMeasurer })
  expect(lineFaults(svg, fallbackMeasurer)).toEqual([])
  // A node that is placed outside of both lanes would add a third one.
  expect(laneBoxes(svg)).toHaveLength(2)
})

it('groups and nodes that are next to each other in a lane keep their order', () => {
  const groups = ['First', 'Second', 'Third'].map(name => `subgraph ${name}\n${name}1 --> ${name}2\nend`)
  const svg = svgOf('subgraph Shop', groups[0]!, 'box', ...groups.slice(1), 'end')
  // Keeps the groups and the single node: ids such as First1 contain a digit, and Shop is the lane
  // itself.
  const boxes = readDrawing(svg, fallbackMeasurer).items.filter(
    ({ id }) => /^[a-z]+$/i.test(id) && id !== 'Shop',
  )
  expect(boxes.sort((a, b) => a.area.left - b.area.left).map(({ id }) => id)).toEqual([
    'First',
    'box',
    'Second',
    'Third',
  ])
})

it('a group with a long title stays in its lane', () => {
  const group = ['subgraph group [All that is checked before a customer comes]', 'a', 'end']
  const svg = svgOf(
    'subgraph Shop',
    ...group,
    'a --> b',
    'end',
    'subgraph Store',
    'pack',
    'end',
    'b --> pack',
  )
  expect(lineFaults(svg, fallbackMeasurer)).toEqual([])
})

it('groups that follow each other are placed one below the other', () => {
  const phases = ['One', 'Two', 'Three'].map(name => `subgraph ${name}\n${name}1 --> ${name}2\nend`)
  const svg = svgOf('subgraph Shop', ...phases, 'One2 --> Two1', 'Two2 --> Three1', 'end')
  const groups = [
    ...svg.matchAll(/kiva-cluster" data-id="\w+"[^>]*><rect [^>]*y="([^"]+)"[^>]*height="([^"]+)"/g),
  ]
  // Turns y and height into top and bottom. After sorting by top, each group has to begin below
  // the bottom of the one before it, so groups that merely touch fail as well.
  const places = groups.map(([, top, height]) => [Number(top), Number(top) + Number(height)] as const)
  places.sort((a, b) => a[0] - b[0])
  expect(places).toHaveLength(3)
  places.slice(1).forEach(([top], at) => {
    expect(top).toBeGreaterThan(places[at]![1])
  })
})

it.each(['TB', 'LR'])("edges don't cross groups that contain neither of their ends (%s)", direction => {
  // Each lane gets two groups of two nodes, such as A1 with A1Plan and A1Do. The edges between
  // lanes then have groups nearby that they have nothing to do with.
  const sprints = (team: string) =>
    [1, 2].map(at => `subgraph ${team}${at}\n${team}${at}Plan --> ${team}${at}Do\nend`).join('\n')
  const lanes = ['A', 'B'].map(team => `subgraph Team${team}\n${sprints(team)}\n${team}1 --> ${team}2\nend`)
  const text = [`swimlane-beta ${direction}`, ...lanes, 'A1 --> B2', 'A2Do --> B1Plan']
  const { svg } = render(text.join('\n'), { measurer: fallbackMeasurer })
  expect(lineFaults(svg, fallbackMeasurer)).toEqual([])
})

it("edge labels don't cover the title of a group", () => {
  const group = ['subgraph Fulfilment', 'pack', 'end']
  const svg = svgOf('subgraph Shop', 'order -->|paid| pack', ...group, 'Fulfilment -->|lost| order', 'end')
  expect(textFaults(svg, fallbackMeasurer)).toEqual([])
})

it("edge labels don't cover a title that was moved away from an edge", () => {
  const group = ['subgraph Follow-up', 'check', 'test', 'end']
  const edges = ['order -->|yes| pay', 'order -->|later on| test']
  const text = ['swimlane-beta LR', 'subgraph Shop', ...group, ...edges, 'end']
  const { svg } = render(text.join('\n'), { measurer: fallbackMeasurer })
  expect(textFaults(svg, fallbackMeasurer)).toEqual([])
})

it('the title of a group is readable if an edge turns behind it', () => {
  const shop = ['subgraph Shop', 'subgraph Fulfilment', 'store[Store results]', 'end', 'order', 'end']
  const bank = ['subgraph Bank', 'subgraph Billing [Billing system]', 'pay', 'end', 'check', 'end']
  const text = ['swimlane-beta LR', ...shop, ...bank, 'pay --> check', 'pay -->|retry| store'].join('\n')
  const { svg } = render(text, { measurer: fallbackMeasurer })
  expect(lineFaults(svg, fallbackMeasurer)).toEqual([])
})

it('thousands of groups with titles take little longer than without', () => {
  const timeWithTitle = (title: string) => {
    const groups = Array.from({ length: 3000 }, (_, at) => `subgraph g${at} [${title}]\n${at}\nend`)
    // Spreads the links over all groups: 0 leads to 1, 1 to 8, 2 to 15. No node is linked to
    // itself, and from 3000 on the pairs repeat, so some links run in parallel.
    const links = Array.from({ length: 4900 }, (_, at) => `${at % 3000} --> ${(at * 7 + 1) % 3000}`)
    const text = ['swimlane-beta LR', 'subgraph Shop', ...groups, 'end', ...links].join('\n')
    const draw = () => render(text, { measurer: fallbackMeasurer, limit: 1e6, outputLimit: 1e8 })
    // Use the shortest of several times, because a single one can be twice as long on a busy machine.
    return Math.min(...Array.from({ length: 3 }, () => cpuTime(draw)))
  }
  // Both diagrams have the same groups and links and differ only in the title, which is blank in
  // the second. Comparing two times on the same machine avoids a fixed limit in milliseconds.
  expect(timeWithTitle('Title')).toBeLessThan(2 * timeWithTitle('" "'))
})

it('a long edge label has enough space on a phone', () => {
  const lanes = ['subgraph Customer', 'n1[Implement]', 'end', 'subgraph Sales', 'n0[Write user story]', 'end']
  const text = ['swimlane-beta', ...lanes, 'n0 -->|after the sprint planning meeting| n1'].join('\n')
  const { svg } = render(text, { measurer: fallbackMeasurer, maxWidth: 358 })
  expect(lineFaults(svg, fallbackMeasurer)).toEqual([])
})

it("an edge label doesn't cover the end of its line", () => {
  const lanes = [
    'subgraph Shop',
    'end',
    'subgraph Office',
    'report',
    'end',
    'subgraph Data',
    'ledger',
    'mail',
    'end',
  ]
  const text = ['swimlane-beta LR', ...lanes, 'ledger -->|notifies| report', 'order -->|retry| mail'].join(
    '\n',
  )
  const { lines, labels } = readDrawing(render(text, { measurer: fallbackMeasurer }).svg, fallbackMeasurer)
  const id = 'L_ledger_report_0'
  const { left, top, right, bottom } = labels.find(label => label.id === id)!.plate
  const [x, y] = lines.find(line => line.id === id)!.points.slice(-2) as [number, number]
  // The last two numbers of the line are its end. It may lie on the border of the label's box, but
  // not inside.
  expect(x > left && x < right && y > top && y < bottom).toBe(false)
})

it("an edge doesn't cross the arrowhead of another edge", () => {
  const lanes = [
    'subgraph Shop',
    'end',
    'subgraph Data',
    'end',
    'subgraph Office',
    'a[Sync service]',
    'b[Report]',
    'end',
  ]
  const text = ['swimlane-beta LR', ...lanes, 'order -->|HTTP| a', 'order --> b'].join('\n')
  const { lines } = readDrawing(render(text, { measurer: fallbackMeasurer }).svg, fallbackMeasurer)
  // Relies on the lines being in the order in which the edges are written: first the one to `a`,
  // then the one to `b`.
  const [toA, toB] = lines as [(typeof lines)[0], (typeof lines)[0]]
  const { left, top, right, bottom } = toA.markers[0]!
  expect(polylineCrossesBox(toB.points, left, top, right, bottom)).toBe(false)
})

it.each(['TB', 'LR'])(
  "an edge back to an earlier lane doesn't run next to another branch (%s)",
  direction => {
    const lanes = ['subgraph Developer', 'a[Write code]', 'end', 'subgraph Reviewer', 'b{Looks good?}']
    const edges = ['a --> b', 'b -->|yes| c', 'b -->|no| x', 'x --> a', 'c --> d']
    const text = [
      `swimlane-beta ${direction}`,
      ...lanes,
      'c[Approve]',
      'x[Request changes]',
      'end',
      'subgraph CI',
      'd[Deploy]',
      'end',
      ...edges,
    ].join('\n')
    const { lines } = readDrawing(render(text, { measurer: fallbackMeasurer }).svg, fallbackMeasurer)
    const [yes, back] = ['L_b_c_0', 'L_x_a_0'].map(id => lines.find(line => line.id === id)!.points)
    // Only the crossing itself may be close to the other line.
    const closePoints = sampleLine(yes!).filter(([x, y]) =>
      polylineCrossesBox(back!, x - 8, y - 8, x + 8, y + 8),
    )
    // The two lines do cross in this diagram. Without a crossing, the limit below would say
    // nothing about how they run.
    expect(closePoints.length).toBeGreaterThan(0)
    // A crossing at a right angle brings about 8 points on each side within reach, so around 16.
    // Lines that run next to each other for longer soon exceed 24.
    expect(closePoints.length).toBeLessThan(24)
  },
)

/** Returns points on a line, about one pixel apart. */
function sampleLine(points: readonly number[]): [x: number, y: number][] {
  const samples: [number, number][] = []
  for (let at = 0; at + 3 < points.length; at += 2) {
    const [x, y, toX, toY] = points.slice(at, at + 4) as [number, number, number, number]
    // Rounding up keeps the points at most one pixel apart: a part 2.5 long gets 3 steps of 0.83.
    // A part without length gets none, so nothing is divided by zero.
    const steps = Math.ceil(Math.hypot(toX - x, toY - y))
    // Stops before the end of each part, because the next one begins there and the point would be
    // counted twice. The very last point of the line is therefore missing.
    for (let step = 0; step < steps; step++)
      samples.push([x + ((toX - x) * step) / steps, y + ((toY - y) * step) / steps])
  }
  return samples
}
