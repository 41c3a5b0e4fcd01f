/*
 * Runs `leadAround` on random and hand-placed boxes and checks that lines keep out of what isn't
 * their end. Each line starts as one straight stretch between the middles of two boxes, so
 * whatever stands between them blocks it. The random scenes have no groups and expect a way for
 * each line, while the fixed ones add a group and an end without a way out.
 */
import { expect, it } from 'vitest'
import type { Area, Door } from '../layout/ways.ts'
import { polylineCrossesBox } from '../svg/polyline.ts'
import { randomFrom, seeds } from '../testing/random.ts'
import { leadAround, type Standing } from './leadAround.ts'

/** Boxes in a grid, each anywhere in its cell. */
function randomBoxes(random: () => number, columns: number, rows: number): Standing[] {
  return Array.from({ length: columns * rows }, (_, id) => {
    const [w, h] = [30 + random() * 60, 20 + random() * 40]
    // A box is at most 90 by 60 in a cell of 130 by 100, so at least 40 units stay free between
    // neighbors for lines to pass.
    const left = (id % columns) * 130 + random() * (90 - w)
    const top = Math.floor(id / columns) * 100 + random() * (60 - h)
    return { id, area: [left, top, left + w, top + h] }
  })
}

const middleOf = ([left, top, right, bottom]: Area) => [(left + right) / 2, (top + bottom) / 2] as const

function doorsOf(area: Area): Door[] {
  const [x, y] = middleOf(area)
  const [left, top, right, bottom] = area
  return [
    { x: left, y, dx: -1, dy: 0 },
    { x: right, y, dx: 1, dy: 0 },
    { x, y: top, dx: 0, dy: -1 },
    { x, y: bottom, dx: 0, dy: 1 },
  ]
}

const join = (from: Standing, to: Standing) => ({
  from: from.id,
  to: to.id,
  route: [...middleOf(from.area), ...middleOf(to.area)],
  doors: () => [doorsOf(from.area), doorsOf(to.area)] as const,
})

it.each(seeds(60))(
  'no line crosses a box that is none of its ends, however many there are (seed %i)',
  seed => {
    const random = randomFrom(seed)
    // At most 200 lines among 192 boxes give 200 * 200 = 40,000, within the 200,000 up to which
    // ways are sought.
    const isLarge = seed % 10 === 0
    const boxes = isLarge ? randomBoxes(random, 12, 16) : randomBoxes(random, 4, 3)
    const any = () => boxes[Math.floor(random() * boxes.length)]!
    const lines = Array.from({ length: isLarge ? 200 : 8 }, () => join(any(), any())).filter(
      ({ from, to }) => from !== to,
    )
    leadAround(lines, boxes, [], []).forEach(({ route, isLed, isPassing }, index) => {
      const { from, to, route: own } = lines[index]!
      expect(isPassing).toBe(false)
      if (!isLed) expect(route).toBe(own)
      // Each box shrinks by 1 on every side, because a line may touch its outline.
      const crossed = boxes.filter(
        ({ id, area: [left, top, right, bottom] }) =>
          id !== from && id !== to && polylineCrossesBox(route, left + 1, top + 1, right - 1, bottom - 1),
      )
      expect(crossed).toEqual([])
    })
  },
)

it('a line keeps out of groups that hold neither of its ends', () => {
  const boxes = [0, 1, 2].map((id): Standing => ({ id, area: [id * 200, 0, id * 200 + 40, 40] }))
  const group: Standing = { id: 3, area: [180, -20, 260, 60] }
  // The middle box isn't passed, so only its group, from x = 180 to 260, blocks the stretch from
  // (20, 20) to (420, 20).
  const [led] = leadAround([join(boxes[0]!, boxes[2]!)], [boxes[0]!, boxes[2]!], [group], [])
  expect(led!.isLed).toBe(true)
  expect(polylineCrossesBox(led!.route, ...group.area)).toBe(false)
})

it('a line that is shut in passes above', () => {
  const wall = (id: number, ...area: [number, number, number, number]): Standing => ({ id, area })
  const inner = wall(0, 0, 0, 40, 40)
  const outer = wall(1, 200, 0, 240, 40)
  // These overlap at their corners and form a closed ring, 3 units away from `inner`.
  const walls = [
    wall(2, -10, -20, 50, -3),
    wall(3, -10, 43, 50, 60),
    wall(4, -20, -20, -3, 60),
    wall(5, 43, -20, 60, 60),
  ]
  expect(leadAround([join(inner, outer)], [inner, outer, ...walls], [], [])[0]).toMatchObject({
    isLed: false,
    isPassing: true,
  })
})
