// What this phone hides of its computer: projects and Tarnbots, and the chats that belong to them.
import type { Catalog } from '../adapter/records'
import { list, ODD, or, record, type Shape, text } from '../shapes/shapes'
import type { Selection } from './records'

export const NOTHING_HIDDEN: Selection = {
  projectIds: [],
  tarnbotIds: [],
  hiddenTarnbotIds: [],
  hiddenProjectIds: [],
}

/** Each id once. */
const ids: Shape<string[]> = value => {
  const sound = list(text)(value)
  if (sound === ODD) return ODD
  const unique = new Set(sound)
  return unique.size === sound.length ? sound : [...unique]
}

export const selectionShape = record<Selection>({
  projectIds: ids,
  tarnbotIds: ids,
  hiddenTarnbotIds: or(ids, []),
  hiddenProjectIds: or(ids, []),
})

/** The same catalog when nothing is hidden. */
export function selectedWorkspace(catalog: Catalog, selection: Selection | null): Catalog {
  const projects = new Set(selection?.hiddenProjectIds)
  const tarnbots = new Set(selection?.hiddenTarnbotIds)
  if (projects.size === 0 && tarnbots.size === 0) return catalog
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

export function withProjectShown(selection: Selection, projectId: string, shown: boolean): Selection {
  return { ...selection, hiddenProjectIds: toggled(selection.hiddenProjectIds, projectId, shown) }
}

export function withTarnbotShown(selection: Selection, tarnbotId: string, shown: boolean): Selection {
  return { ...selection, hiddenTarnbotIds: toggled(selection.hiddenTarnbotIds, tarnbotId, shown) }
}

function toggled(hidden: readonly string[], id: string, shown: boolean): string[] {
  const others = hidden.filter(each => each !== id)
  return shown ? others : [...others, id]
}
