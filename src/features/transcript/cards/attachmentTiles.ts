// Which of a message's pictures are shown as tiles, and how many hide behind the last one.
export const MOST_TILES = 4

export interface Tiles<Remote, Local> {
  remote: readonly Remote[]
  local: readonly Local[]
  hidden: number
}

export function attachmentTiles<Remote, Local>(
  remote: readonly Remote[],
  local: readonly Local[],
): Tiles<Remote, Local> {
  const shownRemote = remote.slice(0, MOST_TILES)
  const shownLocal = local.slice(0, MOST_TILES - shownRemote.length)
  const hidden = remote.length + local.length - shownRemote.length - shownLocal.length
  return { remote: shownRemote, local: shownLocal, hidden }
}
