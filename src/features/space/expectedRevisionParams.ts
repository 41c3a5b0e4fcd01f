// Parameters that a request needs to change an item. The computer refuses the change if the item has another revision
// than `expectedRevision`.

interface ItemWithRevision {
  id: string
  title: string
  pinned: boolean
  revision: number
}

/**
 * `editedItem` is the item as the user saw it, `latestItem` as the phone knows it now. If the name or the pin has
 * changed since, the old revision is sent, so that the computer refuses the request.
 */
export function createExpectedRevisionParams(
  editedItem: ItemWithRevision,
  latestItem: ItemWithRevision | undefined,
) {
  const isUnchanged = latestItem?.title === editedItem.title && latestItem.pinned === editedItem.pinned
  return { pageId: editedItem.id, expectedRevision: (isUnchanged ? latestItem : editedItem).revision }
}
