// Limits how much of a text is rendered at once, because many small pieces take long to render. The rest is rendered
// when the user presses "Show more".
import { VUREZAD_FENCE_LANGUAGE } from './markdownConstants'
import type { MarkdownBlock, MarkdownInline } from './markdownTree'
import type { MarkdownChunk } from './streamedMarkdownParser'

/** Maximum cost of the content that is rendered at once. Nearly every reply costs less. */
export const MAX_RENDER_COST = 8000

/** Relative cost of rendering each kind of content. A word in bold costs 1. */
const COST = {
  inline: 1,
  /** Also for inline code, which may be the name of a file. */
  link: 2,
  cell: 2,
  paragraph: 3,
  container: 4,
  inlineMath: 12,
  picture: 20,
  codeBlock: 20,
  mathBlock: 40,
  drawing: 150,
} as const

const VISUAL_LANGUAGES: ReadonlySet<string> = new Set([VUREZAD_FENCE_LANGUAGE, 'openui'])

const chunkCosts = new WeakMap<MarkdownChunk, number>()

/**
 * Returns as many chunks as the budget allows, the last one cut if necessary. Returns the same array if all chunks fit.
 */
export function truncateToCost(chunks: readonly MarkdownChunk[], maxCost: number): readonly MarkdownChunk[] {
  return new MarkdownTruncator(maxCost).truncate(chunks)
}

/** No text costs more than this per character. */
const MAX_COST_PER_CHARACTER = 11

/** Limits a growing text. Computes its cost again only when the text may exceed the budget, not for every new word. */
export class StreamedMarkdownTruncator {
  private measuredText = ''
  private maxCost = 0
  private fitsUpToLength = -1

  truncate(chunks: readonly MarkdownChunk[], text: string, maxCost: number): readonly MarkdownChunk[] {
    if (text.length <= this.fitsUpToLength && maxCost === this.maxCost && text.startsWith(this.measuredText))
      return chunks
    const truncator = new MarkdownTruncator(maxCost)
    const part = truncator.truncate(chunks)
    this.measuredText = text
    this.maxCost = maxCost
    this.fitsUpToLength = part === chunks ? text.length + truncator.budgetLeft / MAX_COST_PER_CHARACTER : -1
    return part
  }
}

class MarkdownTruncator {
  budgetLeft: number

  constructor(budget: number) {
    this.budgetLeft = budget
  }

  truncate(chunks: readonly MarkdownChunk[]): readonly MarkdownChunk[] {
    return this.takeAffordable(chunks, chunk => {
      const cachedCost = chunkCosts.get(chunk) ?? Number.POSITIVE_INFINITY
      if (cachedCost <= this.budgetLeft) return this.spend(cachedCost, chunk)
      const before = this.budgetLeft
      const blocks = this.limitBlocks(chunk.blocks)
      if (blocks !== chunk.blocks) return { blocks, ranges: chunk.ranges.slice(0, blocks.length) }
      chunkCosts.set(chunk, before - this.budgetLeft)
      return chunk
    })
  }

  private limitBlocks = (blocks: readonly MarkdownBlock[]) => this.takeAffordable(blocks, this.limitBlock)

  private limitBlock = (block: MarkdownBlock): MarkdownBlock => {
    switch (block.type) {
      case 'paragraph':
      case 'heading':
        return replacePart(this.spend(COST.paragraph, block), 'inline', this.limitInlines(block.inline))
      case 'list':
        return replacePart(
          block,
          'items',
          this.takeAffordable(block.items, item => this.limitBlocks(this.spend(COST.container, item))),
        )
      case 'quote':
        return replacePart(this.spend(COST.container, block), 'children', this.limitBlocks(block.children))
      case 'table':
        return replacePart(
          block,
          'rows',
          this.takeAffordable(block.rows, row =>
            this.takeAffordable(row, cell => this.limitInlines(this.spend(COST.cell, cell))),
          ),
        )
      case 'code':
        return this.spend(
          VISUAL_LANGUAGES.has(block.lang.toLowerCase()) ? COST.drawing : COST.codeBlock,
          block,
        )
      case 'math':
        return this.spend(COST.mathBlock, block)
      case 'rule':
        return this.spend(COST.inline, block)
    }
  }

  private limitInlines = (inlines: readonly MarkdownInline[]) =>
    this.takeAffordable(inlines, this.limitInline)

  private limitInline = (inline: MarkdownInline): MarkdownInline => {
    switch (inline.type) {
      case 'strong':
      case 'em':
      case 'strike':
        return replacePart(this.spend(COST.inline, inline), 'children', this.limitInlines(inline.children))
      case 'math':
        return this.spend(COST.inlineMath, inline)
      case 'image':
        return this.spend(COST.picture, inline)
      default:
        return this.spend(inline.type === 'text' ? COST.inline : COST.link, inline)
    }
  }

  private spend<Piece>(cost: number, piece: Piece): Piece {
    this.budgetLeft -= cost
    return piece
  }

  /** Returns the pieces that fit into the budget. Only the last one may be cut. */
  private takeAffordable<Piece>(pieces: readonly Piece[], limitPiece: (piece: Piece) => Piece): Piece[] {
    for (const [at, piece] of pieces.entries()) {
      if (this.budgetLeft <= 0) return pieces.slice(0, at)
      const part = limitPiece(piece)
      if (part !== piece) return [...pieces.slice(0, at), part]
    }
    return pieces as Piece[]
  }
}

function replacePart<Whole, Name extends keyof Whole>(whole: Whole, name: Name, part: Whole[Name]): Whole {
  return part === whole[name] ? whole : { ...whole, [name]: part }
}
