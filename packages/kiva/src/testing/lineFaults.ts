// Looks at a diagram in a browser for lines and labels that say something untrue. What it asks is what a reader sees:
// painted outlines and letters, not what the layout meant.

/** Names a fault and what it is about, such as "behind: a-b, Cache". */
type Fault = string

interface Area {
  left: number
  top: number
  right: number
  bottom: number
}

interface Item {
  id: string
  element: SVGGElement
  /** All of it: name and figure. */
  area: Area
  outline: SVGGeometryElement | null
  names: Area[]
  isGroup: boolean
}

interface Line {
  id: string
  points: { x: number; y: number }[]
  /** The nodes and groups that it joins. */
  from: Item[]
  to: Item[]
  /** It is painted above all nodes, on a halo. */
  isAbove: boolean
}

const STEP = 2
const ARROW = 6
/** So much of a line may lie in a box before one sees it vanish. */
const MOST_HIDDEN = 5
/** Lines so close together look like one, */
const SAME_LINE = 2.5
/** if they run together for so long. */
const SHARED = 24
/** Where both are seen to end at a node, one beside the other. */
const SHARED_BETWEEN = 50
/** From a line to its label. */
const MOST_APART = 14
/** The room around letters is no part of them. */
const AROUND_LETTERS = 3

const areaOf = (element: Element): Area => element.getBoundingClientRect()
const lettersOf = (element: Element): Area[] =>
  [...element.querySelectorAll('text')]
    .filter(text => text.textContent?.trim())
    .map(text => {
      const { left, top, right, bottom } = areaOf(text)
      return { left: left + 1, top: top + AROUND_LETTERS, right: right - 1, bottom: bottom - AROUND_LETTERS }
    })
const overlap = (a: Area, b: Area) =>
  a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom
const holds = ({ left, top, right, bottom }: Area, x: number, y: number, room = 0) =>
  x > left - room && x < right + room && y > top - room && y < bottom + room
const distance = ({ left, top, right, bottom }: Area, x: number, y: number) =>
  Math.hypot(Math.max(left - x, 0, x - right), Math.max(top - y, 0, y - bottom))

function itemsOf(svg: SVGSVGElement, kind: string): Item[] {
  return [...svg.querySelectorAll<SVGGElement>(kind)].map(element => {
    const isGroup = element.matches('.kiva-cluster')
    const outline = element.querySelector<SVGGeometryElement>(
      ':scope > :is(rect, path, polygon, circle, ellipse), :scope > g > :is(rect, path, polygon, circle, ellipse)',
    )
    return {
      id: element.dataset.id ?? '',
      element,
      area: areaOf(isGroup && outline ? outline : element),
      outline,
      names: lettersOf(element),
      isGroup,
    }
  })
}

/** Where the outline is empty, such as an actor's, only its name counts. */
function isIn({ outline, area }: Item, x: number, y: number): boolean {
  if (!outline || !holds(area, x, y)) return false
  const matrix = outline.getScreenCTM()!.inverse()
  // A line may touch a box.
  return [
    [-1, -1],
    [1, 1],
    [-1, 1],
    [1, -1],
  ].every(([dx, dy]) => outline.isPointInFill(new DOMPoint(x + dx!, y + dy!).matrixTransform(matrix)))
}

/** What a line would meet next if it went on: arrows stand between it and its node. */
function endsAt(
  items: readonly Item[],
  points: Line['points'],
  isStart: boolean,
  marks: readonly Area[],
): Item[] {
  const [end, before] = isStart
    ? [points[0]!, points[2] ?? points.at(-1)!]
    : [points.at(-1)!, points.at(-3) ?? points[0]!]
  const length = Math.hypot(end.x - before.x, end.y - before.y) || 1
  const [dx, dy] = [(end.x - before.x) / length, (end.y - before.y) / length]
  const isMet = ({ area, isGroup }: Item, x: number, y: number) => {
    if (!isGroup) return holds(area, x, y, 1)
    const { left, top, right, bottom } = area
    return (
      holds(area, x, y, 1) &&
      !holds({ left: left + 2, top: top + 2, right: right - 2, bottom: bottom - 2 }, x, y)
    )
  }
  for (let ahead = marks.some(mark => holds(mark, end.x, end.y, 1)) ? ARROW : 0; ahead <= 24; ahead++) {
    const met = items.filter(item => isMet(item, end.x + dx * ahead, end.y + dy * ahead))
    if (met.length > 0) return met
  }
  return []
}

function linesOf(svg: SVGSVGElement, items: readonly Item[]): Line[] {
  return [...svg.querySelectorAll<SVGGElement>('.kiva-edge')].flatMap(element => {
    const path = element.querySelector<SVGPathElement>(':scope > path')
    if (!path) return []
    const matrix = path.getScreenCTM()!
    const length = path.getTotalLength()
    const points = Array.from({ length: Math.ceil(length / STEP) + 1 }, (_, at) =>
      path.getPointAtLength(Math.min(length, at * STEP)).matrixTransform(matrix),
    ).map(({ x, y }) => ({ x, y }))
    const isAbove = element.closest('.kiva-passing') !== null
    const marks = [...element.querySelectorAll('.kiva-marker')].map(areaOf)
    const [from, to] = [endsAt(items, points, true, marks), endsAt(items, points, false, marks)]
    return [{ id: element.dataset.id ?? '', points, from, to, isAbove }]
  })
}

const share = (a: readonly Item[], b: readonly Item[]) => a.some(item => b.includes(item))

function hiddenLines(svg: SVGSVGElement, items: readonly Item[], lines: readonly Line[]): Fault[] {
  // Names that are written once more, above the lines.
  const passed = [...svg.querySelectorAll('.kiva-passed')].flatMap(lettersOf)
  return lines.flatMap(({ id, points, from, to, isAbove }) => {
    const ends = [...from, ...to]
    const isAround = ({ area }: Item) =>
      ends.some(({ area: end }) => holds(area, (end.left + end.right) / 2, (end.top + end.bottom) / 2))
    return items.flatMap(item => {
      const { isGroup, names } = item
      const isOwn = ends.includes(item)
      const inside = (isMet: (x: number, y: number) => boolean) =>
        STEP * points.filter(({ x, y }) => isMet(x, y)).length
      const hidden =
        !isOwn && !(isGroup && isAround(item)) && inside((x, y) => isIn(item, x, y)) > MOST_HIDDEN
      if (hidden && !isAbove) return [`${isGroup ? 'through group' : 'behind'}: ${id}, ${item.id}`]
      const cuts = names
        .filter(name => !isAbove || !passed.some(other => overlap(name, other)))
        .some(name => inside((x, y) => holds(name, x, y)) > 2 * STEP)
      return cuts ? [`through name: ${id}, ${item.id}`] : []
    })
  })
}

/**
 * Lines from one node, or to one, may part or join on their way. Of two that only meet at a node, one could seem to go on
 * as the other.
 */
function sharedStretches(lines: readonly Line[]): Fault[] {
  // Where lines run, in squares, so that each is held only against those near it.
  const squares = new Map<string, { line: number; x: number; y: number }[]>()
  const squareOf = (at: number) => Math.floor(at / SAME_LINE)
  lines.forEach(({ points }, line) => {
    for (const { x, y } of points) {
      const key = `${squareOf(x)},${squareOf(y)}`
      squares.set(key, [...(squares.get(key) ?? []), { line, x, y }])
    }
  })
  const linesNear = (x: number, y: number) => {
    const near = new Set<number>()
    for (let column = squareOf(x) - 1; column <= squareOf(x) + 1; column++)
      for (let row = squareOf(y) - 1; row <= squareOf(y) + 1; row++)
        for (const other of squares.get(`${column},${row}`) ?? [])
          if (Math.hypot(other.x - x, other.y - y) < SAME_LINE) near.add(other.line)
    return near
  }
  return lines.flatMap((a, index) => {
    const near = a.points.map(({ x, y }) => linesNear(x, y))
    const others = new Set(near.flatMap(each => [...each].filter(other => other > index)))
    return [...others].flatMap(other => {
      const b = lines[other]!
      const [isPassed, isPassedBack] = [share(a.to, b.from), share(a.from, b.to)]
      if (share(a.from, b.from) || share(a.to, b.to) || (isPassed && isPassedBack)) return []
      let [run, longest] = [0, 0]
      for (const each of near) {
        run = each.has(other) ? run + STEP : 0
        longest = Math.max(longest, run)
      }
      const partsAtNode = isPassed || isPassedBack ? !near.at(isPassed ? -1 : 0)!.has(other) : false
      return longest >= (partsAtNode ? SHARED_BETWEEN : SHARED) ? [`as one: ${a.id}, ${b.id}`] : []
    })
  })
}

function misplacedLabels(svg: SVGSVGElement, items: readonly Item[], lines: readonly Line[]): Fault[] {
  const labels = [...svg.querySelectorAll<SVGGElement>('.kiva-edge-label')].flatMap(element => {
    const letters = lettersOf(element)
    return letters.length > 0
      ? [{ id: element.dataset.id ?? '', element, letters, plate: areaOf(element) }]
      : []
  })
  const onName = (letters: readonly Area[], others: readonly Area[]) =>
    letters.some(area => others.some(other => overlap(area, other)))
  return labels.flatMap(({ id, element, letters, plate }, index) => {
    const faults = items
      .filter(item => {
        const isCovered = element.compareDocumentPosition(item.element) & Node.DOCUMENT_POSITION_FOLLOWING
        return (
          onName(letters, item.names) ||
          (isCovered && !item.isGroup && item.outline && onName(letters, [areaOf(item.outline)]))
        )
      })
      .map(item => `label on name: ${id}, ${item.id}`)
    const others = labels.slice(index + 1).filter(other => onName(letters, other.letters))
    for (const other of others) faults.push(`label on label: ${id}, ${other.id}`)
    const nearest = (own: boolean) =>
      lines
        .filter(line => (line.id === id) === own)
        .reduce(
          (least, { points }) =>
            points.reduce((best, { x, y }) => Math.min(best, distance(plate, x, y)), least),
          Number.POSITIVE_INFINITY,
        )
    const own = nearest(true)
    if (own > MOST_APART && own < Number.POSITIVE_INFINITY) faults.push(`label off its line: ${id}`)
    else if (own > 1 && own < Number.POSITIVE_INFINITY && nearest(false) === 0)
      faults.push(`label on another line: ${id}`)
    return faults
  })
}

/** `svg` stands in the page, at its own size. */
export function lineFaults(svg: SVGSVGElement): Fault[] {
  const items = itemsOf(svg, '.kiva-node, .kiva-cluster:not(.kiva-lane, .kiva-em-lane), .kiva-note')
  const lines = linesOf(svg, items)
  return [...hiddenLines(svg, items, lines), ...sharedStretches(lines), ...misplacedLabels(svg, items, lines)]
}
