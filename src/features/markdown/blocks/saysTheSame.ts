// Spares views that nothing changed in: a streamed text is read anew, but mostly says the same.

const written = new WeakMap<object, string>()

/** Both are plain data of a parsed text. */
export function saysTheSame(before: object, after: object): boolean {
  return before === after || jsonOf(before) === jsonOf(after)
}

function jsonOf(part: object): string {
  const known = written.get(part)
  if (known !== undefined) return known
  const json = JSON.stringify(part)
  written.set(part, json)
  return json
}
