// How a change names its item: the computer refuses one that was made to an older state than its own.

interface RevisedItem {
  id: string
  title: string
  pinned: boolean
  revision: number
}

/**
 * `latestItem` is the same item as this phone knows it when the change goes out, perhaps a long prompt later. What an agent has
 * written into it meanwhile stands in no way of a new name; another name does.
 */
export function createExpectedRevisionParams(editedItem: RevisedItem, latestItem: RevisedItem | undefined) {
  const isUnchanged = latestItem?.title === editedItem.title && latestItem.pinned === editedItem.pinned
  return { pageId: editedItem.id, expectedRevision: (isUnchanged ? latestItem : editedItem).revision }
}
