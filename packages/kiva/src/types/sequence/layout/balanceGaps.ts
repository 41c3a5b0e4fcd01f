// Compact drawings: gives what is left of the caller's width to the columns whose messages had to wrap.
import { naturalLabel } from './labels.ts'
import { placeHorizontally } from './placeHorizontally.ts'
import type { MessageRow, SequenceScene } from './scene.ts'

/** How the room was shared; nothing when no line was saved by it. */
export type Balance = 'even' | 'weighted' | undefined

/** `room` is what the drawing may still grow by. */
export function balanceGaps(scene: SequenceScene, room: number, mayWeigh: boolean): Balance {
  if (!(room > 0)) return undefined
  const { columns, measures, messages, rows } = scene
  const wrapped: MessageRow[] = []
  const isCovered = scene.gaps.map(() => false)
  /** How much wider each gap would have to be for its longest message. */
  const wanted = scene.gaps.map(() => 0)
  rows.forEach((row, at) => {
    if (row?.kind !== 'arrow') return
    const natural = naturalLabel(measures, messages[at]!)
    if (row.label.lines.length <= natural.lines.length) return
    wrapped.push(row)
    const [first, last] = [Math.min(row.a, row.b), Math.max(row.a, row.b)]
    const distance = columns[last]!.x - columns[first]!.x
    const missing = natural.width - (distance - 2 * measures.labelInset - 10)
    for (let gap = first; gap < last; gap++) {
      isCovered[gap] = true
      wanted[gap] = Math.max(wanted[gap]!, missing / (last - first))
    }
  })
  if (wrapped.length === 0) return undefined

  const saved = [...scene.gaps]
  const lineCounts = () => wrapped.map(({ label }) => label.lines.length)
  const total = (counts: readonly number[]) => counts.reduce((sum, count) => sum + count, 0)
  const attempt = (shares: readonly number[]) => {
    scene.gaps = saved.map((gap, at) => gap + shares[at]!)
    placeHorizontally(scene)
    return lineCounts()
  }
  const before = total(lineCounts())
  const covered = isCovered.filter(Boolean).length
  const even = isCovered.map(isUnder => (isUnder ? room / covered : 0))
  const evenCounts = attempt(even)

  const sum = total(wanted)
  const weighted = wanted.map(want => (want * (room - 0.01)) / sum)
  if (mayWeigh && covered > 1 && sum > 0 && weighted.some((share, gap) => share > even[gap]!)) {
    const counts = attempt(weighted)
    const isBetter =
      total(counts) < total(evenCounts) && counts.every((count, at) => count <= evenCounts[at]!)
    if (isBetter) return 'weighted'
    attempt(even)
  }
  if (total(evenCounts) < before) return 'even'
  scene.gaps = saved
  placeHorizontally(scene)
  return undefined
}
