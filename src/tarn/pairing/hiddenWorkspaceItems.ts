// Which of the computer's projects and Tarnbots this phone hides.
import type { Catalog } from '../adapter/workspaceCatalog'
import { INVALID, list, or, record, type ShapeValidator, text } from '../shapes/shapes'
import type { Selection } from './pairedComputerRecords'

export const NOTHING_HIDDEN: Selection = {
  projectIds: [],
  tarnbotIds: [],
  hiddenTarnbotIds: [],
  hiddenProjectIds: [],
}

/** Removes duplicate ids. */
const uniqueIds: ShapeValidator<string[]> = value => {
  const ids = list(text)(value)
  if (ids === INVALID) return INVALID
  const unique = new Set(ids)
  return unique.size === ids.length ? ids : [...unique]
}

export const hiddenWorkspaceItemsShape = record<Selection>({
  projectIds: uniqueIds,
  tarnbotIds: uniqueIds,
  hiddenTarnbotIds: or(uniqueIds, []),
  hiddenProjectIds: or(uniqueIds, []),
})

/** Leaves out hidden projects with their chats, and hidden Tarnbots. Returns the same object if nothing is hidden. */
export function selectedWorkspace(unfilteredCatalog: Catalog, hiddenItems: Selection | null): Catalog {
  const projects = new Set(hiddenItems?.hiddenProjectIds)
  const tarnbots = new Set(hiddenItems?.hiddenTarnbotIds)
  if (projects.size === 0 && tarnbots.size === 0) return unfilteredCatalog
  return {
    ...unfilteredCatalog,
    projects: unfilteredCatalog.projects.filter(({ id }) => !projects.has(id)),
    tarnbots: unfilteredCatalog.tarnbots.filter(({ id }) => !tarnbots.has(id)),
    // Keep the chats of visible Tarnbots, even if they belong to a hidden project.
    sessions: unfilteredCatalog.sessions.filter(
      ({ projectId, tarnbotId }) => !projects.has(projectId) || (tarnbotId && !tarnbots.has(tarnbotId)),
    ),
  }
}

/** Counts the hidden projects and Tarnbots, without those that no longer exist. */
export function countHidden(
  { projects, tarnbots }: Pick<Catalog, 'projects' | 'tarnbots'>,
  { hiddenProjectIds, hiddenTarnbotIds }: Selection,
): number {
  const hiddenProjects = projects.filter(({ id }) => hiddenProjectIds.includes(id))
  const hiddenTarnbots = tarnbots.filter(({ id }) => hiddenTarnbotIds.includes(id))
  return hiddenProjects.length + hiddenTarnbots.length
}

export function withProjectShown(hiddenItems: Selection, projectId: string, isShown: boolean): Selection {
  return {
    ...hiddenItems,
    hiddenProjectIds: withVisibility(hiddenItems.hiddenProjectIds, projectId, isShown),
  }
}

export function withTarnbotShown(hiddenItems: Selection, tarnbotId: string, isShown: boolean): Selection {
  return {
    ...hiddenItems,
    hiddenTarnbotIds: withVisibility(hiddenItems.hiddenTarnbotIds, tarnbotId, isShown),
  }
}

function withVisibility(hidden: readonly string[], id: string, isShown: boolean): string[] {
  const otherIds = hidden.filter(each => each !== id)
  return isShown ? otherIds : [...otherIds, id]
}
