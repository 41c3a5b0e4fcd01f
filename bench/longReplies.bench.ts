// Processing a reply must take linear time, whatever an agent writes: 100,000 characters may take about ten times as
// long as 10,000.
import { cachedTableLayout } from '@/features/markdown/blocks/tableLayout'
import { texToSvg } from '@/features/markdown/math/formula'
import { parseMarkdown } from '@/features/markdown/text/parseMarkdown'
import { StreamedMarkdownParser } from '@/features/markdown/text/streamedMarkdownParser'
import { removeInvisibleCharactersAndLongGaps } from '@/i18n/invisibleCharacters'
import { extractAbsolutePathsFromText, referencedFiles } from '@/tarn/files/referencedFiles'
import { parseToolDetailString } from '@/tarn/tools/toolInput'
import { compareSpeed } from './compareSpeed'

// Each marker opens a link, an image or code that is never closed. A parser that searched the rest
// of the text for the end at every marker would take quadratic time.
for (const marker of ['[a](', '![a](/b ', '`']) {
  checkLinearTime(`${marker} over and over`, length => {
    const reply = marker.repeat(length / marker.length)
    return () => {
      parseMarkdown(reply)
      extractAbsolutePathsFromText(reply)
      referencedFiles(reply, { knownAbsolutePaths: ['/Users/me/lamp'] })
    }
  })
}

/**
 * Each entry has the piece that is repeated and the function that reads the result.
 */
const PARSERS = {
  'a call that was cut among quotes': ['\\"', (text: string) => parseToolDetailString(`Bash: {${text}…`)],
  'blanks that are quoted': [' ', removeInvisibleCharactersAndLongGaps],
} as const
for (const [name, [piece, parse]] of Object.entries(PARSERS))
  checkLinearTime(name, length => {
    const text = piece.repeat(length / piece.length)
    return () => parse(text)
  })

/**
 * Shared by the short and the long runs, so that no two calls typeset the same text.
 */
let formulaCount = 0
checkLinearTime('words in a formula', length => {
  // The word and its blank are five characters, so a length of 10,000 gives 2000 words.
  const words = 'word '.repeat(length / 5)
  // Each formula needs a different text, because typeset formulas are cached.
  return () => texToSvg(`\\text{${formulaCount++} ${words}}`, true)
})

const STREAMED_BLOCKS = {
  table: ['| a | b |\n|---|--:|\n', '| some **words** | 12 ms |\n'],
  quote: ['', '> a line that somebody else wrote\n'],
}
for (const [name, [head = '', line = '']] of Object.entries(STREAMED_BLOCKS)) {
  checkLinearTime(`a ${name} as it is written`, length => {
    const text = head + line.repeat(length / line.length)
    return () => {
      // Each run needs a new parser, because it replays the reply from its beginning.
      const reply = new StreamedMarkdownParser()
      // Passes the whole text so far, 200 characters longer each time. Reading all of it again at
      // each step would add up to about 25 million characters for the long text, against 2.5
      // million for ten short ones: a ratio of 10.
      for (let end = 200; end < text.length; end += 200) {
        // The last block is the one still being written. If it is a table, its layout is also part
        // of the measured time.
        const block = reply.parse(text.slice(0, end)).chunks.at(-1)?.blocks.at(-1)
        if (block?.type === 'table') cachedTableLayout(block.rows, 360, 1)
      }
    }
  })
}

/**
 * `prepareRun` builds the text outside the measured time, and only the function it returns is
 * timed. Linear work gives a ratio of about 1, because ten short runs read as much as one long
 * run. Quadratic work gives about 10.
 */
function checkLinearTime(name: string, prepareRun: (length: number) => () => void): void {
  const short = prepareRun(10_000)
  const long = prepareRun(100_000)
  compareSpeed(
    `${name}, 100,000 characters against ten times 10,000`,
    () => {
      for (let i = 0; i < 10; i++) short()
    },
    long,
    { maxRatio: 2 },
  )
}
