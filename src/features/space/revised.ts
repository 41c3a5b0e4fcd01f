// How a change names its item: the computer refuses one that was made to an older state than its own.

interface Revised {
  id: string
  title: string
  pinned: boolean
  revision: number
}

/**
 * `now` is the same item as this phone knows it when the change goes out, perhaps a long prompt later. What an agent has
 * written into it meanwhile stands in no way of a new name; another name does.
 */
export function revised(seen: Revised, now: Revised | undefined) {
  const isSame = now?.title === seen.title && now.pinned === seen.pinned
  return { pageId: seen.id, expectedRevision: (isSame ? now : seen).revision }
}
