// Selects which images of a message are shown as tiles. The last tile also shows how many images are hidden.
export const MAX_ATTACHMENT_TILES = 4

export interface VisibleAttachmentTiles<Remote, Local> {
  remote: readonly Remote[]
  local: readonly Local[]
  hidden: number
}

export function selectAttachmentTiles<Remote, Local>(
  remote: readonly Remote[],
  local: readonly Local[],
): VisibleAttachmentTiles<Remote, Local> {
  const shownRemote = remote.slice(0, MAX_ATTACHMENT_TILES)
  const shownLocal = local.slice(0, MAX_ATTACHMENT_TILES - shownRemote.length)
  const hidden = remote.length + local.length - shownRemote.length - shownLocal.length
  return { remote: shownRemote, local: shownLocal, hidden }
}
