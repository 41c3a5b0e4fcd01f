// Measures how many frames it takes to turn the text of a board, tree, map or similar diagram into a drawing.
import { measureRenderTime } from './measureRenderTime.ts'

const DIAGRAM_COUNT = 30

const lines = (count: number, line: (at: number) => string) =>
  Array.from({ length: count }, (_, at) => line(at)).join('\n')

/**
 * The seed is part of the labels, so that no two diagrams are equal. The app doesn't render the same diagram twice
 * either.
 */
const GENERATORS: Record<string, (seed: number) => string> = {
  'a mind map of 40 nodes': seed =>
    `mindmap\n  root((Holiday ${seed}))\n${lines(39, at => `${at % 5 === 0 ? '    ' : '      '}Thing ${at} 灯 ${seed}`)}`,
  'a board of 40 cards': seed =>
    `kanban\n${lines(44, at => (at % 11 === 0 ? `  Column ${at} of ${seed}` : `    c${at}[Paint the door ${at} red & white, 漆门 ${seed}]@{ ticket: LH-${at}${seed}, assigned: Ada, priority: High }`))}`,
  'a fishbone of 40 causes': seed =>
    `ishikawa\nLate ${seed}\n${lines(39, at => `${at % 6 === 0 ? '  ' : at % 3 ? '    ' : '      '}Cause ${at} 大雾 ${seed}`)}`,
  'a tree of 40 files': seed =>
    `treeView-beta\n${lines(40, at => `${at % 8 === 0 ? `folder ${at} ${seed}/` : `  file ${at} 文件 ${seed}.ts ## note ${at}`}`)}`,
  'a map of 20 components': seed =>
    `wardley-beta\n${lines(20, at => `component Thing${at}of${seed} [0.${10 + at * 4}, 0.${10 + ((at * 37) % 80)}]`)}\n${lines(19, at => `Thing${at}of${seed} -> Thing${at + 1}of${seed}`)}`,
  'a framework of 20 items': seed =>
    `cynefin-beta\n${lines(20, at => `${at % 5 === 0 ? `${['complex', 'complicated', 'clear', 'chaotic'][at / 5]}\n` : ''}  "Item ${at} 灯 ${seed}"`)}\ncomplex --> clear : "learnt ${seed}"`,
  'a grammar of ten rules': seed =>
    `railroad-ebnf-beta\n${lines(10, at => `rule-${at}-${seed} = "word ${at} 字 ${seed}", [ sign${seed} | "&" ], { digit | rule-${at}-${seed}, "," }, (letter+ - "x${seed}")?;`)}`,
  'an event model of 20 frames': seed =>
    `eventmodeling\n${lines(20, at => `tf ${at} ${['ui', 'cmd', 'evt', 'rmo'][at % 4]} Thing${at}_${seed} { data: ${at}, of: ${seed} }`)}`,
}

export default async function measureBoards(): Promise<boolean> {
  let isFast = true
  for (const [name, generate] of Object.entries(GENERATORS)) {
    const texts = Array.from({ length: DIAGRAM_COUNT }, (_, seed) => generate(seed))
    if (!(await measureRenderTime(name, texts, 1))) isFast = false
  }
  return isFast
}
