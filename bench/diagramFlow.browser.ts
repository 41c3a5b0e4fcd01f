// Measures how many frames it takes to turn the text of a flowchart with 20 nodes into a drawing.
import { measureRenderTime } from './measureRenderTime.ts'

const MAX_FRAMES = 2
const NODES = 20
const DIAGRAM_COUNT = 30

/**
 * The seed is part of the labels, so that no two flowcharts are equal. The app doesn't render the same diagram twice
 * either.
 */
function flowchart(seed: number): string {
  const lines = ['flowchart TD']
  const link = ['-->', '-- yes -->', '-.->', '-->|no|']
  for (let at = 1; at < NODES; at++) {
    const from = Math.max(0, at - 1 - ((at * 7 + seed) % 3))
    const shape = (at + seed) % 4 === 0 ? `{Is lamp ${at} lit?}` : `[Look at lamp ${at} of ${seed}]`
    lines.push(`  N${from} ${link[(at + seed) % 4]} N${at}${shape}`)
  }
  lines.push('  N12 --> N3', '  subgraph Tower [灯塔]', '    N5', '    N8', '    N11', '  end')
  return lines.join('\n')
}

export default function measureFlowcharts(): Promise<boolean> {
  const texts = Array.from({ length: DIAGRAM_COUNT }, (_, seed) => flowchart(seed))
  return measureRenderTime(`a flowchart of ${NODES} nodes`, texts, MAX_FRAMES)
}
