/** A path as a header shows it. The folder is empty at the top. */
export function splitPath(path: string): { name: string; dir: string } {
  const cut = Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\'))
  return { name: path.slice(cut + 1), dir: cut > 0 ? path.slice(0, cut) : '' }
}
