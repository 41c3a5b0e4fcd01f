// Marks what the search in a chat found in a block of code, which keeps its colours.
import { Fragment, use } from 'react'
import { ColoredLines } from '@/features/code/ColoredLines'
import type { ColorRun } from '@/features/code/codeFence'
import { MarkedCode } from '@/features/code/MarkedCode'
import { escapeRegExp } from '@/tarn/escapeRegExp'
import { Found, SearchHighlightContext } from './searchHighlight'

type Lines = readonly (readonly ColorRun[])[]

interface HighlightedCodeProps {
  text: string
  /** The text in its colours; null while it is drawn plain. */
  lines: Lines | null
}

export function HighlightedCode({ text, lines }: HighlightedCodeProps) {
  const query = use(SearchHighlightContext)?.query.trim()
  const pieces = query ? splitAtMatches(text, query) : [text]
  if (pieces.length === 1) return lines ? <ColoredLines lines={lines} /> : <MarkedCode text={text} />
  const colored = lines && cutLines(lines, pieces)
  return pieces.map((piece, i) => {
    const Piece = i % 2 === 1 ? Found : Fragment
    return (
      // biome-ignore lint/suspicious/noArrayIndexKey: pieces have no other name
      <Piece key={i}>
        {colored ? <ColoredLines lines={colored[i] ?? []} /> : <MarkedCode text={piece} />}
      </Piece>
    )
  })
}

/** Every second piece is a match. The search knows replies with one blank for many, and for the end of a line. */
function splitAtMatches(text: string, query: string): string[] {
  const sought = escapeRegExp(query)
    .replace(/\s+/g, '\\s+')
    .replace(/['‘’]/g, "['‘’]")
    .replace(/["“”]/g, '["“”]')
  return text.split(new RegExp(`(${sought})`, 'i'))
}

/** Cuts the lines where the pieces of their text end, also within a colour. */
function cutLines(lines: Lines, pieces: readonly string[]): Lines[] {
  const parts: ColorRun[][][] = []
  let part: ColorRun[][] = []
  let room = 0
  const findRoom = () => {
    while (room === 0) {
      part = [[]]
      parts.push(part)
      // The last one takes all that is left.
      room = parts.length < pieces.length ? (pieces[parts.length - 1]?.length ?? 0) : Number.POSITIVE_INFINITY
    }
  }
  lines.forEach((line, i) => {
    if (i > 0) {
      findRoom()
      part.push([])
      room--
    }
    for (const [text, color] of line) {
      for (let at = 0; at < text.length; ) {
        findRoom()
        const cut = text.slice(at, at + room)
        part.at(-1)?.push([cut, color])
        at += cut.length
        room -= cut.length
      }
    }
  })
  return parts
}
