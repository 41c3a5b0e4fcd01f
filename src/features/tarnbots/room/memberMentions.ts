// Where a message in a room names one of its members.
import { escapeRegExp } from '@/tarn/escapeRegExp'
import { AFTER_MENTION } from '@/tarn/tarnbots/mentions'

interface TextPiece {
  text: string
  isMention: boolean
}

export function memberMentions(text: string, memberNames: readonly string[]): TextPiece[] {
  const names = [...new Set(memberNames.map(name => name.trim()).filter(Boolean))]
  if (names.length === 0) return [{ text, isMention: false }]
  // The longest first: "@Anna" doesn't name Ann.
  names.sort((a, b) => b.length - a.length)
  const mention = new RegExp(`(@(?:${names.map(escapeRegExp).join('|')})${AFTER_MENTION})`, 'iu')
  return text
    .split(new RegExp(mention, 'giu'))
    .map((piece, place) => ({ text: piece, isMention: place % 2 === 1 }))
    .filter(piece => piece.text)
}
