/** Splits a path for display in a header. `dir` is empty for a file in the top folder. */
export function splitPath(path: string): { name: string; dir: string } {
  const cut = Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\'))
  return { name: path.slice(cut + 1), dir: cut > 0 ? path.slice(0, cut) : '' }
}
