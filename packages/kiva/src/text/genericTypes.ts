// Generic types as diagrams write them, "List~int~", since angle brackets mean something else there.

/** One of its types opens or closes in another piece. */
const isOpen = (piece: string) => piece.split('~').length % 2 === 0

/** "List~int~" as "List<int>". */
export function genericTypeText(text: string): string {
  if (!text.includes('~')) return text
  const written = text.split(',')
  const pieces: string[] = []
  for (let at = 0; at < written.length; at++) {
    const [piece, next] = [written[at]!, written[at + 1]]
    // The comma of "Map~K,V~" belongs to the type, and so does that of "Map~K,List~V~~".
    const isOneType = next !== undefined && isOpen(piece) && isOpen(next)
    pieces.push(withBrackets(isOneType ? `${piece},${next}` : piece))
    if (isOneType) at++
  }
  return pieces.join(',')
}

/** Pairs the tildes from the outside in. One that is left over stays. */
function withBrackets(piece: string): string {
  const parts = piece.split('~')
  const count = parts.length - 1
  if (count < 2) return piece
  const first = count % 2 === 1 && piece.startsWith('~') ? 1 : 0
  const rest = count - first
  const written = parts.map((part, index) => {
    const mark = index - 1 - first
    if (index === 0) return part
    if (mark < 0 || (rest % 2 === 1 && mark === (rest - 1) / 2)) return `~${part}`
    return `${mark < rest / 2 ? '<' : '>'}${part}`
  })
  return written.join('')
}
