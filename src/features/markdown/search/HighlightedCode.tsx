// Highlights search matches in a code block, and keeps the syntax colors.
import { Fragment, use } from 'react'
import { CodeShowingInvisibleCharacters } from '@/features/code/CodeShowingInvisibleCharacters'
import { ColoredCodeLines } from '@/features/code/ColoredCodeLines'
import type { ColoredTextRun } from '@/features/code/codeFence'
import { patternWithAnyQuotes } from '@/tarn/escapeRegExp'
import { HighlightedSearchMatch, SearchHighlightContext } from './searchHighlight'

type ColoredRunLines = readonly (readonly ColoredTextRun[])[]

interface HighlightedCodeProps {
  text: string
  /** The text with its syntax colors, or null while it has none. */
  lines: ColoredRunLines | null
}

export function HighlightedCode({ text, lines }: HighlightedCodeProps) {
  const query = use(SearchHighlightContext)?.query.trim()
  const pieces = query ? splitAtMatches(text, query) : [text]
  if (pieces.length === 1)
    return lines ? <ColoredCodeLines lines={lines} /> : <CodeShowingInvisibleCharacters text={text} />
  const colored = lines && splitColoredLines(lines, pieces)
  return pieces.map((piece, i) => {
    const Piece = i % 2 === 1 ? HighlightedSearchMatch : Fragment
    return (
      // biome-ignore lint/suspicious/noArrayIndexKey: pieces have no id
      <Piece key={i}>
        {colored ? (
          <ColoredCodeLines lines={colored[i] ?? []} />
        ) : (
          <CodeShowingInvisibleCharacters text={piece} />
        )}
      </Piece>
    )
  })
}

/**
 * Splits the text at the matches of the query, so that every second piece is a match: for "b", `"a b c"` → `["a ", "b",
 * " c"]`. A space in the query also matches line breaks.
 */
function splitAtMatches(text: string, query: string): string[] {
  const pattern = patternWithAnyQuotes(query).replace(/\s+/g, '\\s+')
  return text.split(new RegExp(`(${pattern})`, 'i'))
}

/**
 * Splits the colored lines into one part for each piece. This can cut a run, which is a text in one color, in two.
 */
function splitColoredLines(lines: ColoredRunLines, pieces: readonly string[]): ColoredRunLines[] {
  const parts: ColoredTextRun[][][] = []
  let part: ColoredTextRun[][] = []
  let charactersLeft = 0
  const startNextPartIfFull = () => {
    while (charactersLeft === 0) {
      part = [[]]
      parts.push(part)
      // The last part contains everything that is left.
      charactersLeft =
        parts.length < pieces.length ? (pieces[parts.length - 1]?.length ?? 0) : Number.POSITIVE_INFINITY
    }
  }
  lines.forEach((line, i) => {
    if (i > 0) {
      startNextPartIfFull()
      part.push([])
      charactersLeft--
    }
    for (const [text, color] of line) {
      for (let at = 0; at < text.length; ) {
        startNextPartIfFull()
        const piece = text.slice(at, at + charactersLeft)
        part.at(-1)?.push([piece, color])
        at += piece.length
        charactersLeft -= piece.length
      }
    }
  })
  return parts
}
