// Where a message in a room names one of its members.
import { escapeRegExp } from '@/tarn/escapeRegExp'
import { END_OF_MENTION_PATTERN } from '@/tarn/tarnbots/memberMentions'

interface TextPiece {
  text: string
  isMention: boolean
}

export function splitAtMentions(text: string, memberNames: readonly string[]): TextPiece[] {
  const names = [...new Set(memberNames.map(name => name.trim()).filter(Boolean))]
  if (names.length === 0) return [{ text, isMention: false }]
  // The longest first: "@Anna" doesn't name Ann.
  names.sort((a, b) => b.length - a.length)
  const mention = new RegExp(`(@(?:${names.map(escapeRegExp).join('|')})${END_OF_MENTION_PATTERN})`, 'iu')
  return text
    .split(new RegExp(mention, 'giu'))
    .map((piece, index) => ({ text: piece, isMention: index % 2 === 1 }))
    .filter(piece => piece.text)
}
