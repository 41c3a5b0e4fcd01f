// Measures how many frames it takes to turn the text of an architecture or block diagram into a drawing.
import { measureRenderTime } from './measureRenderTime.ts'

const DIAGRAM_COUNT = 30

const lines = (count: number, line: (at: number) => string) =>
  Array.from({ length: count }, (_, at) => line(at)).join('\n')

/**
 * The seed is part of the labels, so that no two diagrams are equal. The app doesn't render the same diagram twice
 * either.
 */
const GENERATORS: Record<string, (seed: number) => string> = {
  'an architecture of 20 services': seed =>
    `architecture-beta\ngroup g(cloud)[Lamps ${seed}]\n${lines(20, at => `service s${at}(server)[Service ${at} 灯 ${seed}] in g`)}\n${lines(19, at => `s${at}:${at % 2 ? 'B --> T' : 'R --> L'}:s${at + 1}`)}`,
  '60 blocks with 60 edges': seed =>
    `block-beta\ncolumns 6\n${lines(60, at => `b${at}["Lamp ${at} 灯 ${seed}"]`)}\n${lines(60, at => `b${at} --> b${(at * 7 + 1) % 60}`)}`,
}

export default async function measureArchitectures(): Promise<boolean> {
  let isFast = true
  for (const [name, generate] of Object.entries(GENERATORS)) {
    const texts = Array.from({ length: DIAGRAM_COUNT }, (_, seed) => generate(seed))
    if (!(await measureRenderTime(name, texts, 1))) isFast = false
  }
  return isFast
}
