// Splits a message in a room, so that mentions of its members can be highlighted.
import { patternWithAnyQuotes } from '@/tarn/escapeRegExp'
import { END_OF_MENTION_PATTERN } from '@/tarn/tarnbots/memberMentions'

interface TextPiece {
  text: string
  isMention: boolean
}

export function splitAtMentions(text: string, memberNames: readonly string[]): TextPiece[] {
  const names = [...new Set(memberNames.map(name => name.trim()).filter(Boolean))]
  if (names.length === 0) return [{ text, isMention: false }]
  // Longest names first: "@Ann Lee" must not count as a mention of Ann.
  names.sort((a, b) => b.length - a.length)
  const mention = new RegExp(
    `(@(?:${names.map(patternWithAnyQuotes).join('|')})${END_OF_MENTION_PATTERN})`,
    'iu',
  )
  return text
    .split(new RegExp(mention, 'giu'))
    .map((piece, index) => ({ text: piece, isMention: index % 2 === 1 }))
    .filter(piece => piece.text)
}
