// How long charts take from their texts to their drawings, in frames of the display.
import { measureDrawings } from './drawings.ts'

const CHARTS = 30

const rows = (count: number, row: (at: number) => string) =>
  Array.from({ length: count }, (_, at) => row(at)).join('\n')

/** No two are alike: `seed` is in their names and their values. */
const KINDS: Record<string, (seed: number) => string> = {
  'a pie of 12 slices': seed =>
    `pie showData title Oil of ${seed}\n${rows(12, at => `"Lamp ${at} 灯 ${seed}" : ${10 + ((at * 7 + seed) % 30)}`)}`,
  'a chart of 12 months with three series': seed => {
    const values = (shift: number) =>
      rows(12, at => String(20 + ((at * shift + seed) % 60))).replaceAll('\n', ', ')
    return [
      'xychart',
      `title "Ships of ${seed}"`,
      `x-axis [${rows(12, at => `"${at + 1}月 ${seed}"`).replaceAll('\n', ', ')}]`,
      `bar "Ferries ${seed}" [${values(7)}]`,
      `bar "Tugs ${seed}" [${values(11)}]`,
      `line "All of ${seed}" [${values(13)}]`,
    ].join('\n')
  },
  'a diagram of 40 flows': seed =>
    `sankey\n${rows(40, at => `Place ${at % 12} of ${seed},Place ${12 + ((at * 5 + seed) % 14)} of ${seed},${5 + ((at * 3 + seed) % 40)}`)}`,
  'a treemap of 60 leaves': seed =>
    `treemap\n${rows(60, at => `${at % 10 === 0 ? `"Folder ${at} of ${seed}"\n` : ''}  "File ${at} 文件 ${seed}": ${5 + ((at * 17 + seed) % 90)}`)}`,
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
  for (const [name, write] of Object.entries(KINDS)) {
    const texts = Array.from({ length: CHARTS }, (_, seed) => write(seed))
    if (!(await measureDrawings(name, texts, 1))) isFast = false
  }
  return isFast
}
