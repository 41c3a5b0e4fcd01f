// Measures how many frames it takes to turn the text of a chart into a drawing.
import { measureRenderTime } from './measureRenderTime.ts'

const DIAGRAM_COUNT = 30

const rows = (count: number, row: (at: number) => string) =>
  Array.from({ length: count }, (_, at) => row(at)).join('\n')

/** Returns a different word for each argument, because the browser measures a known word faster. */
const uniqueWord = (seed: number, at: number) => ((at + 7) * (seed + 11) * 104_729).toString(36)

/** The seed is part of the labels and values, so that no two charts are equal. */
const GENERATORS: Record<string, (seed: number) => string> = {
  'a pie of 12 slices': seed =>
    `pie showData title Oil of ${seed}\n${rows(12, at => `"${uniqueWord(seed, at)} 灯" : ${10 + ((at * 7 + seed) % 30)}`)}`,
  'a chart of 12 months with three series': seed => {
    const values = (shift: number) =>
      rows(12, at => String(20 + ((at * shift + seed) % 60))).replaceAll('\n', ', ')
    return [
      'xychart',
      `title "Ships of ${seed}"`,
      `x-axis [${rows(12, at => `"${at + 1}月 ${uniqueWord(seed, at)}"`).replaceAll('\n', ', ')}]`,
      `bar "Ferries ${uniqueWord(seed, 20)}" [${values(7)}]`,
      `bar "Tugs ${uniqueWord(seed, 21)}" [${values(11)}]`,
      `line "All of ${uniqueWord(seed, 22)}" [${values(13)}]`,
    ].join('\n')
  },
  'a diagram of 40 flows': seed =>
    `sankey\n${rows(40, at => `Port ${uniqueWord(seed, at % 12)},Port ${uniqueWord(seed, 12 + ((at * 5 + seed) % 14))},${5 + ((at * 3 + seed) % 40)}`)}`,
  'a treemap of 60 leaves': seed =>
    `treemap\n${rows(60, at => `${at % 10 === 0 ? `"${uniqueWord(seed, at + 60)} files"\n` : ''}  "${uniqueWord(seed, at)} 文件": ${5 + ((at * 17 + seed) % 90)}`)}`,
  'a diagram of three sets': seed =>
    [
      'venn-beta',
      ...['Keepers', 'Sailors', 'Gulls'].map(
        (name, at) => `set "${name} ${seed}": ${10 + ((seed + at * 3) % 9)}`,
      ),
      `union "Keepers ${seed}","Sailors ${seed}" ["Tea ${seed}"]: 4`,
      `union "Keepers ${seed}","Sailors ${seed}","Gulls ${seed}" ["鱼 ${seed}"]`,
    ].join('\n'),
}

export default async function measureCharts(): Promise<boolean> {
  let isFast = true
  for (const [name, generate] of Object.entries(GENERATORS)) {
    const texts = Array.from({ length: DIAGRAM_COUNT }, (_, seed) => generate(seed))
    if (!(await measureRenderTime(name, texts, 1))) isFast = false
  }
  return isFast
}
