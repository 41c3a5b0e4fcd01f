// How much of a text is drawn at once: one that is made of many small pieces takes about as long as plain code of the
// same length, and its rest comes when it is asked for.
import { VUREZAD_FENCE_LANGUAGE } from './constants'
import type { MarkdownPage } from './streamed'
import type { MarkdownBlock, MarkdownInline } from './tree'

/** Some screens of a list of single letters, and more than nearly every reply needs. */
export const PORTION = 8000

/** What drawing takes, measured against a word in bold. */
const COST = {
  inline: 1,
  /** Code too: it may name a file. */
  link: 2,
  cell: 2,
  text: 3,
  box: 4,
  formula: 12,
  picture: 20,
  code: 20,
  math: 40,
  drawing: 150,
} as const

const DRAWINGS: ReadonlySet<string> = new Set([VUREZAD_FENCE_LANGUAGE, 'openui'])

const costs = new WeakMap<MarkdownPage, number>()

/** The pages as far as there is room, the last of them cut; the same ones when there is room for all. */
export function portionOf(pages: readonly MarkdownPage[], room: number): readonly MarkdownPage[] {
  return new Portion(room).pages(pages)
}

/** No text is dearer than this for each of its characters. */
const DEAREST = 11

/** Counts a growing text again only when it may have outgrown its room, or each word would cost the whole of it. */
export class GrowingPortion {
  private counted = ''
  private room = 0
  private fitsUpTo = -1

  of(pages: readonly MarkdownPage[], text: string, room: number): readonly MarkdownPage[] {
    if (text.length <= this.fitsUpTo && room === this.room && text.startsWith(this.counted)) return pages
    const portion = new Portion(room)
    const part = portion.pages(pages)
    this.counted = text
    this.room = room
    this.fitsUpTo = part === pages ? text.length + portion.left / DEAREST : -1
    return part
  }
}

class Portion {
  left: number

  constructor(room: number) {
    this.left = room
  }

  pages(pages: readonly MarkdownPage[]): readonly MarkdownPage[] {
    return this.some(pages, page => {
      const known = costs.get(page) ?? Number.POSITIVE_INFINITY
      if (known <= this.left) return this.paid(known, page)
      const before = this.left
      const blocks = this.blocks(page.blocks)
      if (blocks !== page.blocks) return { blocks, ranges: page.ranges.slice(0, blocks.length) }
      costs.set(page, before - this.left)
      return page
    })
  }

  private blocks = (blocks: readonly MarkdownBlock[]) => this.some(blocks, this.block)

  private block = (block: MarkdownBlock): MarkdownBlock => {
    switch (block.type) {
      case 'paragraph':
      case 'heading':
        return changed(this.paid(COST.text, block), 'inline', this.inlines(block.inline))
      case 'list':
        return changed(
          block,
          'items',
          this.some(block.items, item => this.blocks(this.paid(COST.box, item))),
        )
      case 'quote':
        return changed(this.paid(COST.box, block), 'children', this.blocks(block.children))
      case 'table':
        return changed(
          block,
          'rows',
          this.some(block.rows, row => this.some(row, cell => this.inlines(this.paid(COST.cell, cell)))),
        )
      case 'code':
        return this.paid(DRAWINGS.has(block.lang.toLowerCase()) ? COST.drawing : COST.code, block)
      case 'math':
        return this.paid(COST.math, block)
      case 'rule':
        return this.paid(COST.inline, block)
    }
  }

  private inlines = (inlines: readonly MarkdownInline[]) => this.some(inlines, this.inline)

  private inline = (inline: MarkdownInline): MarkdownInline => {
    switch (inline.type) {
      case 'strong':
      case 'em':
      case 'strike':
        return changed(this.paid(COST.inline, inline), 'children', this.inlines(inline.children))
      case 'math':
        return this.paid(COST.formula, inline)
      case 'image':
        return this.paid(COST.picture, inline)
      default:
        return this.paid(inline.type === 'text' ? COST.inline : COST.link, inline)
    }
  }

  private paid<Piece>(cost: number, piece: Piece): Piece {
    this.left -= cost
    return piece
  }

  /** The pieces that have room. Only the last one can be a part of what it was. */
  private some<Piece>(pieces: readonly Piece[], drawn: (piece: Piece) => Piece): Piece[] {
    for (const [at, piece] of pieces.entries()) {
      if (this.left <= 0) return pieces.slice(0, at)
      const part = drawn(piece)
      if (part !== piece) return [...pieces.slice(0, at), part]
    }
    return pieces as Piece[]
  }
}

function changed<Whole, Name extends keyof Whole>(whole: Whole, name: Name, part: Whole[Name]): Whole {
  return part === whole[name] ? whole : { ...whole, [name]: part }
}
