// While a reply streams, its Markdown is parsed again after every word.
import MarkdownIt from 'markdown-it'
import { closeOpenMarkers } from '@/features/markdown/reveal/closeOpenMarkers'
import { parseMarkdown } from '@/features/markdown/text/parseMarkdown'
import { StreamedMarkdownParser } from '@/features/markdown/text/streamedMarkdownParser'
import { compareSpeed } from './compareSpeed'

const reply = `## What changed

The **session list** now loads from \`src/tarn/live\` in *one* request, see [the notes](docs/notes.md "Notes")
and https://example.com/a?b=1 for the rest. It was slow because every row asked for its own title.

1. Open \`app.tsx:12\` and look at the **first** hook.
2. Run the tests:

   \`\`\`ts
   const rows = await list({ limit: 60 })
   expect(rows).toHaveLength(60)
   \`\`\`

3. Compare the two numbers below.

| Step | Before | After |
|------|-------:|------:|
| open | 420 ms | 90 ms |
| scroll | 31 ms | **12 ms** |

> Nothing else was touched, and the old cache is
> still read when the new one is empty.

- [x] one request for all rows
- [ ] remove the old cache
  - after the next release

`
const markdownIt = new MarkdownIt()
const long = repeatToLength(reply, 12_000)
compareSpeed(
  'a whole reply, against markdown-it',
  () => markdownIt.parse(long, {}),
  () => parseMarkdown(long),
  { maxRatio: 1 / 1.5 },
)

// Each call adds one word. Only the last block of a reply is parsed again, so both texts end with the same paragraph.
const ending = 'The last paragraph of a reply is the only one that is read **again** with `each` word'
compareSpeed(
  'a word more at 50,000 characters, against 2,000',
  streamWords(repeatToLength(reply, 2_000) + ending),
  streamWords(repeatToLength(reply, 50_000) + ending),
  { maxRatio: 4 / 3 },
)

// If the parser searched to the end of the text for every unclosed marker, the long texts would take ten times as long
// as allowed.
const MARKERS = {
  nesting: ['>', '- ', '1. ', '> - ', '#'],
  emphasis: ['*', '**a ', '*a ', '_', '__a ', '~~a ', '*_', '**a *b ', '**a *b***', ', *a'],
  'code and formulas': ['`', '`` ` ', '```` a', '$', '$a$$ ', '$$$ a'],
  'links and pictures': [
    '[',
    '![',
    '[a[b]',
    '[a](',
    '[a](b(',
    '[a](/b c ',
    '[a](<',
    '[a](b "',
    '![a](b',
    '](',
    'http://',
    'http://a.b.',
    '<br',
  ],
  lines: [
    '- a\n',
    '> a\n',
    '```\n',
    '~~~~\n```\n',
    '$$\n',
    'a|b\n',
    'a|b\n-|-\n',
    '|',
    '|-',
    '\n',
    ' ',
    '- a\n\n',
  ],
}
for (const [family, markers] of Object.entries(MARKERS)) {
  const short = markers.map(marker => repeatToLength(marker, 3_000))
  const long = markers.map(marker => repeatToLength(marker, 30_000))
  const parse = (text: string) => parseMarkdown(closeOpenMarkers(`${text}x`))
  compareSpeed(
    `runs of ${family}, 30,000 characters against ten times 3,000`,
    () => {
      for (let i = 0; i < 10; i++) short.forEach(parse)
    },
    () => long.forEach(parse),
    { maxRatio: 1.5 },
  )
}

/** Repeats the text without cutting it, so the length is only approximate. */
function repeatToLength(text: string, length: number): string {
  return text.repeat(Math.round(length / text.length))
}

function streamWords(text: string): () => void {
  const reply = new StreamedMarkdownParser()
  const updates = Array.from({ length: 40 }, (_, wordCount) => text + ' word'.repeat(wordCount))
  let next = 0
  return () => {
    reply.parse(updates[next++ % updates.length] ?? '')
  }
}
