/*
 * Checks routeAround from the outside: each test builds boxes and lines, runs the routing, and
 * looks only at the returned routes and flags. Seeded random grids test the general promise that
 * no line crosses a foreign box, while small handmade layouts cover groups, blocked lines and
 * bends. Routes are flat lists of alternating x and y, and results come back in the order of the
 * lines.
 */
import { describe, expect, it } from 'vitest'
import { type BoxPort, createBoxPorts, type Rect } from '../layout/routes.ts'
import { polylineCrossesBox } from '../svg/polyline.ts'
import { randomFrom, seeds } from '../testing/random.ts'
import { type BoxWithId, type LineToRoute, routeAround } from './routeAround.ts'

/** Creates boxes in a grid, each at a random position within its cell. */
function randomBoxes(random: () => number, columns: number, rows: number): BoxWithId[] {
  // A box is less than 90 wide and 60 high in a cell of 130 by 100, so neighbors stay at least 40
  // apart and lines can pass between them.
  return Array.from({ length: columns * rows }, (_, id) => {
    const [w, h] = [30 + random() * 60, 20 + random() * 40]
    const left = (id % columns) * 130 + random() * (90 - w)
    const top = Math.floor(id / columns) * 100 + random() * (60 - h)
    return { id, area: [left, top, left + w, top + h] }
  })
}

const middleOf = ([left, top, right, bottom]: Rect) => [(left + right) / 2, (top + bottom) / 2] as const

function portsOf(area: Rect): BoxPort[] {
  const [x, y] = middleOf(area)
  const [left, top, right, bottom] = area
  return [
    { x: left, y, dx: -1, dy: 0 },
    { x: right, y, dx: 1, dy: 0 },
    { x, y: top, dx: 0, dy: -1 },
    { x, y: bottom, dx: 0, dy: 1 },
  ]
}

/**
 * The straight route has only four numbers, so it counts as having no bend. The line is rerouted
 * only for what it crosses or overlaps.
 */
const lineBetween = (from: BoxWithId, to: BoxWithId) => ({
  from: from.id,
  to: to.id,
  route: [...middleOf(from.area), ...middleOf(to.area)],
  ports: () => [portsOf(from.area), portsOf(to.area)] as const,
})

it.each(seeds(60))('lines cross no boxes except those at their own ends (seed %i)', seed => {
  const random = randomFrom(seed)
  const isLarge = seed % 10 === 0
  const boxes = isLarge ? randomBoxes(random, 12, 16) : randomBoxes(random, 4, 3)
  // May pick the same box for both ends. Such loops are filtered out, so there can be fewer lines
  // than the length asks for.
  const any = () => boxes[Math.floor(random() * boxes.length)]!
  const lines = Array.from({ length: isLarge ? 200 : 8 }, () => lineBetween(any(), any())).filter(
    ({ from, to }) => from !== to,
  )
  routeAround(lines, boxes, [], []).forEach(({ route, isRerouted, crossesBoxes }, index) => {
    const { from, to, route: originalRoute } = lines[index]!
    expect(crossesBoxes).toBe(false)
    // Compares identity: a line that isn't rerouted gets back the very array it came with.
    if (!isRerouted) expect(route).toBe(originalRoute)
    // Each box shrinks by 1 on every side, because a route may touch a border without crossing the
    // box.
    const crossed = boxes.filter(
      ({ id, area: [left, top, right, bottom] }) =>
        id !== from && id !== to && polylineCrossesBox(route, left + 1, top + 1, right - 1, bottom - 1),
    )
    expect(crossed).toEqual([])
  })
})

it('a line avoids groups that contain neither of its ends', () => {
  const boxes = [0, 1, 2].map((id): BoxWithId => ({ id, area: [id * 200, 0, id * 200 + 40, 40] }))
  // The group encloses the place of box 1, which isn't passed on. The direct line at y = 20
  // therefore has only the group in its way.
  const group: BoxWithId = { id: 3, area: [180, -20, 260, 60] }
  const [rerouted] = routeAround([lineBetween(boxes[0]!, boxes[2]!)], [boxes[0]!, boxes[2]!], [group], [])
  expect(rerouted!.isRerouted).toBe(true)
  expect(polylineCrossesBox(rerouted!.route, ...group.area)).toBe(false)
})

it('a line crosses boxes if they block every other route', () => {
  const wall = (id: number, ...area: [number, number, number, number]): BoxWithId => ({ id, area })
  const inner = wall(0, 0, 0, 40, 40)
  const outer = wall(1, 200, 0, 240, 40)
  // The four walls overlap at their corners and stand 3 away from the inner box, so they form a
  // closed ring around it. The line then keeps its straight route through the right wall.
  const walls = [
    wall(2, -10, -20, 50, -3),
    wall(3, -10, 43, 50, 60),
    wall(4, -20, -20, -3, 60),
    wall(5, 43, -20, 60, 60),
  ]
  expect(routeAround([lineBetween(inner, outer)], [inner, outer, ...walls], [], [])[0]).toMatchObject({
    isRerouted: false,
    crossesBoxes: true,
  })
})

describe('two lines between different boxes never turn at the same point', () => {
  // Drops the first and last point of each route and turns the others into strings, which a Set
  // can compare by value.
  const bendsOf = (lines: readonly LineToRoute[], boxes: readonly BoxWithId[]) =>
    routeAround(lines, boxes, [], []).flatMap(({ route }) =>
      route.slice(2, -2).flatMap((x, at, inner) => (at % 2 === 0 ? [`${x},${inner[at + 1]}`] : [])),
    )

  it('in a grid of boxes', () => {
    const boxes = Array.from({ length: 9 }, (_, id): BoxWithId => {
      const [left, top] = [(id % 3) * 100, Math.floor(id / 3) * 70]
      return { id, area: [left, top, left + 60, top + 40] }
    })
    const lines = boxes.flatMap(from =>
      boxes.map(to => {
        const [[x, y], [toX, toY]] = [middleOf(from.area), middleOf(to.area)]
        const route = x === toX || y === toY ? [x, y, toX, toY] : [x, y, toX, y, toX, toY]
        const ports = () => [createBoxPorts(from.area), createBoxPorts(to.area)] as const
        return { from: from.id, to: to.id, route, ports }
      }),
    )
    for (const a of lines)
      for (const b of lines) {
        // Skips loops and pairs that share a box. The other pairs are tested in both orders.
        if (new Set([a.from, a.to, b.from, b.to]).size < 4) continue
        const bends = bendsOf([a, b], boxes)
        expect(new Set(bends).size, `${a.from}-${a.to}, ${b.from}-${b.to}`).toBe(bends.length)
      }
  })

  it('if one leaves a box directly above the box that the other one enters', () => {
    const areas: Rect[] = [
      [90, 0, 150, 40],
      [90, 68, 150, 108],
      [0, 68, 40, 108],
      [200, 68, 240, 108],
    ]
    const line = (from: number, to: number, side: number): LineToRoute => {
      const portsAt = (id: number, dy: number) => createBoxPorts(areas[id]!).filter(port => port.dy === dy)
      const ports = () => [portsAt(from, side), portsAt(to, -1)] as const
      return { from, to, route: [0, 0, 1, 1], mustReroute: true, ports }
    }
    const bends = bendsOf(
      [line(3, 1, -1), line(0, 2, 1)],
      areas.map((area, id) => ({ id, area })),
    )
    // Both lines turn in the middle of the gap between y = 40 and y = 68. The first enters box 1
    // at its center, x = 120, so the second must leave box 0 at x = 106 to avoid a common bend at
    // 120,54.
    expect(bends).toEqual(['220,54', '120,54', '106,54', '20,54'])
  })
})
