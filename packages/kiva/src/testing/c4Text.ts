// C4 diagrams of any size, for tests and benchmarks.
import { randomFrom } from './random.ts'

const KINDS = ['Person', 'System', 'ContainerDb', 'ContainerQueue', 'Component', 'System_Ext']

/**
 * Returns a diagram with `perBoundary` elements in each boundary and relations between random elements. Some boundaries
 * are nested.
 */
export function c4Text(elements: number, relations: number, seed: number, perBoundary = 9): string {
  const random = randomFrom(seed)
  const any = (count: number) => Math.floor(random() * count)
  const lines = ['C4Container', `title Towers ${seed}`]
  let open = 0
  for (let at = 0; at < elements; at++) {
    if (at % perBoundary === 0 && at > 0) {
      if (open > 0 && any(2) === 0) for (; open > 0; open--) lines.push('}')
      lines.push(`Boundary(b${at}, "Harbour ${at}") {`)
      open++
    }
    lines.push(
      `${KINDS[any(KINDS.length)]}(e${at}, "Tower ${at} of ${seed}", "Go", "Keeps the lamp ${at} lit")`,
    )
  }
  for (; open > 0; open--) lines.push('}')
  for (let at = 0; at < relations; at++)
    lines.push(`${any(4) ? 'Rel' : 'BiRel'}(e${any(elements)}, e${any(elements)}, "tells ${at}", "radio")`)
  return lines.join('\n')
}
