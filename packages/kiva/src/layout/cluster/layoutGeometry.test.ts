/*
 * Checks the geometry helpers on flat routes, which hold x, y and axis for each point, with nodes
 * and groups placed by their centres.
 */
import { expect, it } from 'vitest'
import { newLayoutLink, newLayoutNode } from './clusterLayoutTypes.ts'
import { indexPointsByRow, nodeSideOfPoint, titleBlockedByEdge, translateLayout } from './layoutGeometry.ts'

it('moving a layout moves its routes and labels, but keeps the axes of the points', () => {
  const node = newLayoutNode(10, 10)
  const link = { ...newLayoutLink(0, 1), route: [1, 2, 0, 3, 4, 1], labelX: 5, labelY: 6 }
  translateLayout([node], [link], 10, 20)
  expect([node.x, node.y]).toEqual([10, 20])
  expect(link).toMatchObject({ route: [11, 22, 0, 13, 24, 1], labelX: 15, labelY: 26 })
})

it('finds the side of a node on which an edge ends, with corners as top or bottom', () => {
  const node = { x: 100, y: 50, w: 40, h: 20 }
  // The first point lies 0.4 beyond the top edge, within the tolerance of 0.5. The corner (80, 60)
  // also fits the left side, but top and bottom are tested first.
  const points: [x: number, y: number, side: number][] = [
    [100, 39.6, 0],
    [120, 50, 1],
    [100, 60, 2],
    [80, 50, 3],
    [80, 60, 2],
    [100, 50, -1],
  ]
  // The 3 is an index into the flat array, so it selects the second point.
  for (const [x, y, side] of points) expect(nodeSideOfPoint([0, 0, 0, x, y, 0], 3, node)).toBe(side)
})

it("a title is blocked by an edge that enters through or next to it, but not by one along the group's border", () => {
  const group = { x: 100, y: 100, w: 100, h: 100 }
  const entersAt = (x: number, titleWidth = 20) => {
    const rows = new Map<number, number[]>()
    // The end at 50.4 rounds to row 50, where the group's top border lies.
    indexPointsByRow(rows, [x, 0, 0, x, 50.4, 0])
    return titleBlockedByEdge(group, titleWidth, 60, rows)
  }
  // The title at 60 blocks up to 20 / 2 + 4 = 14 to each side: 73 is 13 away, 75 is 15.
  expect(entersAt(73)).toBe(true)
  expect(entersAt(75)).toBe(false)
  // Only 10 from the title, but exactly on the left border, which is excluded.
  expect(entersAt(50)).toBe(false)
  expect(entersAt(60, 0)).toBe(false)
})
