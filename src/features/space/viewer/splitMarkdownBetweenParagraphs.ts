// Splits a long text between paragraphs, so that each part is only rendered when it becomes visible. This has to be
// fast, because the first render waits for it.
import { unclosedFenceAfter } from '@/features/markdown/text/markdownLines'

const MIN_PART_LENGTH = 6000
const CODE_FENCE = /`{3}|~{3}/g
/**
 * Matches a blank line only if the next line starts a new paragraph. A list, quote or table can continue after a blank
 * line.
 */
const PARAGRAPH_BREAK = /\n[^\S\n]*\n(?=\S)(?![-*+>|]|\d+[.)])/g

export function splitMarkdownBetweenParagraphs(markdown: string): string[] {
  if (markdown.length < 2 * MIN_PART_LENGTH) return [markdown]
  const parts: string[] = []
  const isInCode = trackCodeBlocks(markdown)
  let partStart = 0
  PARAGRAPH_BREAK.lastIndex = MIN_PART_LENGTH
  for (
    let paragraphBreak = PARAGRAPH_BREAK.exec(markdown);
    paragraphBreak;
    paragraphBreak = PARAGRAPH_BREAK.exec(markdown)
  ) {
    const position = PARAGRAPH_BREAK.lastIndex
    if (isInCode(position)) continue
    parts.push(markdown.slice(partStart, position))
    partStart = position
    PARAGRAPH_BREAK.lastIndex = partStart + MIN_PART_LENGTH
  }
  return [...parts, markdown.slice(partStart)]
}

/** Returns a function that checks whether a position is in a code block. Call it with ascending positions only. */
function trackCodeBlocks(text: string): (at: number) => boolean {
  CODE_FENCE.lastIndex = 0
  let fence = CODE_FENCE.exec(text)
  let openFence = ''
  return position => {
    for (; fence && fence.index < position; fence = CODE_FENCE.exec(text)) {
      const end = text.indexOf('\n', fence.index)
      CODE_FENCE.lastIndex = end < 0 ? text.length : end
      openFence = unclosedFenceAfter(
        openFence,
        text.slice(text.lastIndexOf('\n', fence.index) + 1, CODE_FENCE.lastIndex),
      )
    }
    return openFence !== ''
  }
}
