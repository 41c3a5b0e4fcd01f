// What an agent can write into one reply may cost as much as it is long, and no more: a text of 100,000
// characters ten times as much as one of 10,000.
import { tableLayout } from '@/features/markdown/blocks/tableLayout'
import { texToSvg } from '@/features/markdown/math/formula'
import { parseMarkdown } from '@/features/markdown/text/blocks'
import { StreamedMarkdown } from '@/features/markdown/text/streamed'
import { visibleAtOnce } from '@/i18n/visibleText'
import { extractAbsolutePathsFromText, referencedFiles } from '@/tarn/files/mentions'
import { parseToolDetailString } from '@/tarn/tools/toolInput'
import { compare } from './measure'

for (const marker of ['[a](', '![a](/b ', '`']) {
  growsWithItsLength(`${marker} over and over`, length => {
    const reply = marker.repeat(length / marker.length)
    return () => {
      parseMarkdown(reply)
      extractAbsolutePathsFromText(reply)
      referencedFiles(reply, { knownAbsolutePaths: ['/Users/me/lamp'] })
    }
  })
}

const READ = {
  'a call that was cut among quotes': ['\\"', (text: string) => parseToolDetailString(`Bash: {${text}…`)],
  'blanks that are quoted': [' ', visibleAtOnce],
} as const
for (const [name, [piece, read]] of Object.entries(READ))
  growsWithItsLength(name, length => {
    const text = piece.repeat(length / piece.length)
    return () => read(text)
  })

let formulas = 0
growsWithItsLength('words in a formula', length => {
  const words = 'word '.repeat(length / 5)
  // Each is a new one: what was typeset is remembered.
  return () => texToSvg(`\\text{${formulas++} ${words}}`, true)
})

const STREAMED = {
  table: ['| a | b |\n|---|--:|\n', '| some **words** | 12 ms |\n'],
  quote: ['', '> a line that somebody else wrote\n'],
}
for (const [name, [head = '', line = '']] of Object.entries(STREAMED)) {
  growsWithItsLength(`a ${name} as it is written`, length => {
    const text = head + line.repeat(length / line.length)
    return () => {
      const reply = new StreamedMarkdown()
      for (let end = 200; end < text.length; end += 200) {
        const block = reply.read(text.slice(0, end)).pages.at(-1)?.blocks.at(-1)
        if (block?.type === 'table') tableLayout(block.rows, 360, 1)
      }
    }
  })
}

function growsWithItsLength(name: string, work: (length: number) => () => void): void {
  const short = work(10_000)
  const long = work(100_000)
  compare(
    `${name}, 100,000 characters against ten times 10,000`,
    () => {
      for (let i = 0; i < 10; i++) short()
    },
    long,
    { atMost: 2 },
  )
}
