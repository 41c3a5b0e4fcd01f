// Where a chat is filed. One without a project has a place id of its own, so that addresses and drafts need no
// special case.
import type { Project } from '@/tarn/adapter/records'

export const NO_PROJECT_ID = 'no-project'

export function noProject(): Project {
  return {
    id: NO_PROJECT_ID,
    name: '',
    path: '',
    machine: '',
    branch: '',
    color: '',
    additions: 0,
    deletions: 0,
    busy: false,
    container: true,
  }
}

/** A place is named by its project's id or, in older addresses, by its path. */
export function chatPlace(projects: readonly Project[], placeId: string): Project | undefined {
  if (placeId === NO_PROJECT_ID) return noProject()
  return projects.find(({ id }) => id === placeId) ?? projects.find(({ path }) => path === placeId)
}

/** The project that the chat home stands in, if any. */
export function homeProject(projects: readonly Project[], placeId?: string | null): Project | undefined {
  if (!placeId || placeId === NO_PROJECT_ID) return undefined
  return projects.find(({ id, path }) => id === placeId || path === placeId)
}
