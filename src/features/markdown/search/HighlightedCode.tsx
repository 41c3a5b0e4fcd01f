// Marks what the search in a chat found in a block of code, which keeps its colours.
import { Fragment, use } from 'react'
import { CodeWithInvisibleCharacters } from '@/features/code/CodeWithInvisibleCharacters'
import { ColoredCodeLines } from '@/features/code/ColoredLines'
import type { ColoredTextRun } from '@/features/code/codeFence'
import { escapeRegExp } from '@/tarn/escapeRegExp'
import { HighlightedSearchMatch, SearchHighlightContext } from './searchHighlight'

type ColoredRunLines = readonly (readonly ColoredTextRun[])[]

interface HighlightedCodeProps {
  text: string
  /** The text in its colours; null while it is drawn plain. */
  lines: ColoredRunLines | null
}

export function HighlightedCode({ text, lines }: HighlightedCodeProps) {
  const query = use(SearchHighlightContext)?.query.trim()
  const pieces = query ? splitAtMatches(text, query) : [text]
  if (pieces.length === 1)
    return lines ? <ColoredCodeLines lines={lines} /> : <CodeWithInvisibleCharacters text={text} />
  const colored = lines && splitColoredLines(lines, pieces)
  return pieces.map((piece, i) => {
    const Piece = i % 2 === 1 ? HighlightedSearchMatch : Fragment
    return (
      // biome-ignore lint/suspicious/noArrayIndexKey: pieces have no other name
      <Piece key={i}>
        {colored ? (
          <ColoredCodeLines lines={colored[i] ?? []} />
        ) : (
          <CodeWithInvisibleCharacters text={piece} />
        )}
      </Piece>
    )
  })
}

/** Every second piece is a match. The search knows replies with one blank for many, and for the end of a line. */
function splitAtMatches(text: string, query: string): string[] {
  const pattern = escapeRegExp(query)
    .replace(/\s+/g, '\\s+')
    .replace(/['‘’]/g, "['‘’]")
    .replace(/["“”]/g, '["“”]')
  return text.split(new RegExp(`(${pattern})`, 'i'))
}

/** Cuts the lines where the pieces of their text end, also within a colour. */
function splitColoredLines(lines: ColoredRunLines, pieces: readonly string[]): ColoredRunLines[] {
  const parts: ColoredTextRun[][][] = []
  let part: ColoredTextRun[][] = []
  let charactersLeft = 0
  const startNextPart = () => {
    while (charactersLeft === 0) {
      part = [[]]
      parts.push(part)
      // The last one takes all that is left.
      charactersLeft =
        parts.length < pieces.length ? (pieces[parts.length - 1]?.length ?? 0) : Number.POSITIVE_INFINITY
    }
  }
  lines.forEach((line, i) => {
    if (i > 0) {
      startNextPart()
      part.push([])
      charactersLeft--
    }
    for (const [text, color] of line) {
      for (let at = 0; at < text.length; ) {
        startNextPart()
        const piece = text.slice(at, at + charactersLeft)
        part.at(-1)?.push([piece, color])
        at += piece.length
        charactersLeft -= piece.length
      }
    }
  })
  return parts
}
