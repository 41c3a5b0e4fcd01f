// What this phone hides of its computer: projects and Tarnbots, and the chats that belong to them.
import type { Catalog } from '../adapter/records'
import { INVALID, list, or, record, type Shape, text } from '../shapes/shapes'
import type { Selection } from './records'

/**
 * With these empty lists, `selectedWorkspace` returns the catalog as it is.
 */
export const NOTHING_HIDDEN: Selection = {
  projectIds: [],
  tarnbotIds: [],
  hiddenTarnbotIds: [],
  hiddenProjectIds: [],
}

/** Each id once. */
const uniqueIds: Shape<string[]> = value => {
  const sound = list(text)(value)
  if (sound === INVALID) return INVALID
  // A Set keeps the order of first occurrence, so ['a', 'b', 'a'] becomes ['a', 'b']. A list
  // without duplicates is passed on without another copy.
  const unique = new Set(sound)
  return unique.size === sound.length ? sound : [...unique]
}

export const workspaceSelectionShape = record<Selection>({
  projectIds: uniqueIds,
  tarnbotIds: uniqueIds,
  hiddenTarnbotIds: or(uniqueIds, []),
  hiddenProjectIds: or(uniqueIds, []),
})

/** The same catalog when nothing is hidden. */
export function selectedWorkspace(catalog: Catalog, selection: Selection | null): Catalog {
  // A null selection gives undefined here, which makes an empty set, so nothing is hidden.
  const projects = new Set(selection?.hiddenProjectIds)
  const tarnbots = new Set(selection?.hiddenTarnbotIds)
  // `filter` builds new arrays even if it removes nothing, so this check is what preserves the
  // identity of the catalog.
  if (projects.size === 0 && tarnbots.size === 0) return catalog
  // If project 'p1' is hidden, its chats without a Tarnbot are left out, but a chat in 'p1' whose
  // Tarnbot is still shown stays.
  return {
    ...catalog,
    projects: catalog.projects.filter(({ id }) => !projects.has(id)),
    tarnbots: catalog.tarnbots.filter(({ id }) => !tarnbots.has(id)),
    // A Tarnbot's chats come with the Tarnbot, wherever they work.
    sessions: catalog.sessions.filter(
      ({ projectId, tarnbotId }) => !projects.has(projectId) || (tarnbotId && !tarnbots.has(tarnbotId)),
    ),
  }
}

export function withProjectShown(selection: Selection, projectId: string, isShown: boolean): Selection {
  return { ...selection, hiddenProjectIds: withVisibility(selection.hiddenProjectIds, projectId, isShown) }
}

export function withTarnbotShown(selection: Selection, tarnbotId: string, isShown: boolean): Selection {
  return { ...selection, hiddenTarnbotIds: withVisibility(selection.hiddenTarnbotIds, tarnbotId, isShown) }
}

/**
 * Removes the id before possibly appending it, so hiding an id twice stores it once: hiding 'a' in
 * ['a', 'b'] gives ['b', 'a']. The given list isn't modified.
 */
function withVisibility(hidden: readonly string[], id: string, shown: boolean): string[] {
  const others = hidden.filter(each => each !== id)
  return shown ? others : [...others, id]
}
