// The lists that the phone opens with: the computer's projects, Tarnbots and newest chats.
import type { DesktopProject, Thread } from '../live/projectAndThreadRecords'
import { placesOf } from '../projects/chatHomeProject'
import { isUnavailable, valueOr } from '../unavailableResponseParts'
import { userRequestOf } from './activityStatus'
import type { ComputerClient } from './computerClient'
import {
  isBusy,
  isListedThread,
  sortNewestFirst,
  toChatContainerProject,
  toProject,
  toSessionSummary,
} from './listedProjectsAndChats'
import type { Catalog, Tarnbot } from './workspaceCatalog'

export const MAX_NEWEST_CHATS = 60
const ORDER_MAX_AGE_MS = 20_000
/**
 * Minimum time between two reads of the order of pins, for each chat on the computer: 50 seconds for 100 chats. The
 * computer sends this order only together with all chats, so reading it less often saves mobile data.
 */
const ORDER_MAX_AGE_PER_CHAT_MS = 500

interface PreviousCatalog {
  /** The Tarnbots that the phone shows now. */
  tarnbots?: readonly Tarnbot[]
  hiddenProjectIds?: readonly string[]
}

export async function readWorkspaceCatalog(
  computer: ComputerClient,
  { tarnbots: previousTarnbots = [], hiddenProjectIds = [] }: PreviousCatalog = {},
): Promise<Catalog> {
  const { live, models, folders, phone } = computer
  await live.whenShellReady()
  // Don't wait for the names of models and the order of pins. The next catalog will contain them.
  if (!models.snapshot()) models.loadModels().catch(() => {})
  const orderMaxAgeMs = Math.max(ORDER_MAX_AGE_MS, live.threads.size * ORDER_MAX_AGE_PER_CHAT_MS)
  if (!phone.isInBackground?.() && live.sidebarOrderOlderThan(orderMaxAgeMs))
    live.refreshSidebarOrder().catch(() => {})
  const [tarnbots] = await Promise.all([computer.tarnbots(previousTarnbots), folders.loadPathsIfMissing()])

  const { own: ownProjects, containers } = placesOf(live.projects.values(), folders.paths)
  const listed = [...live.threads.values()].filter(isListedThread)
  const busyProjectIds = new Set(
    listed.filter(thread => isBusy(thread, phone)).map(thread => thread.projectId),
  )
  const shownIds = new Set([...ownProjects, ...containers].map(({ id }) => id))
  const shownThreads = sortNewestFirst(listed.filter(thread => shownIds.has(thread.projectId)))
  const projectIdsWithChats = new Set(shownThreads.map(thread => thread.projectId))
  const isHidden = ({ projectId }: Thread) => hiddenProjectIds.includes(projectId)
  // The phone doesn't show chats of hidden projects. They must not take the place of the newest visible ones.
  const newest = new Set([
    ...shownThreads.slice(0, MAX_NEWEST_CHATS),
    ...shownThreads.filter(thread => !isHidden(thread)).slice(0, MAX_NEWEST_CHATS),
  ])
  const openThread = live.threads.get(computer.openThreadId ?? '')
  const sessions = shownThreads.filter(
    thread =>
      newest.has(thread) ||
      live.pinnedThreadIds.has(thread.id) ||
      thread === openThread ||
      userRequestOf(thread) ||
      isBusy(thread, phone),
  )

  return {
    projects: [
      ...pinnedFirst(ownProjects).map(project => ({
        ...toProject(computer, project, busyProjectIds.has(project.id)),
        ...(projectIdsWithChats.has(project.id) && { hasChats: true as const }),
      })),
      ...containers.map(project => toChatContainerProject(computer, project, busyProjectIds.has(project.id))),
    ],
    // If the Tarnbots can't be read, keep the previous ones. Without them, their open chats would close.
    tarnbots: valueOr(tarnbots, [...previousTarnbots]),
    ...(isUnavailable(tarnbots) && { tarnbotsUnread: tarnbots.unreadBecause }),
    tarnbotTools: true,
    tarnbotFiles: true,
    sessions: sessions.map(thread => toSessionSummary(computer, thread)),
    ...(openThread && { open: toSessionSummary(computer, openThread) }),
    hubChats: computer.hubChats(),
    push: false,
  }
}

/**
 * Loads what the last catalog had to leave out: branches and names of models. Resolves to true if a new catalog would
 * contain more. Returns null if nothing was left out.
 */
export function loadMissingModelsAndBranches({ models, branches }: ComputerClient): Promise<boolean> | null {
  const modelsLoad = models.snapshot() ? null : models.loadModels().then(() => models.snapshot() !== null)
  const pendingLoads = [modelsLoad, branches.whenBranchesRead?.then(() => true)].filter(each => each != null)
  return pendingLoads.length > 0 ? Promise.all(pendingLoads).then(changes => changes.includes(true)) : null
}

/** If `fresh` lacks branches or names of models, takes them from the previous catalog. */
export function fillMissingModelsAndBranches(fresh: Catalog, previous: Catalog): Catalog {
  const keyOf = (harness = '', model = '') => `${harness}\n${model}`
  const modelNames = new Map(previous.sessions.map(each => [keyOf(each.harness, each.model), each.modelName]))
  const branches = new Map(previous.projects.map(({ id, branch }) => [id, branch]))
  return {
    ...fresh,
    projects: fresh.projects.map(project => {
      const { id, branch, defaultHarness, defaultModel, defaultModelName } = project
      const name = defaultModelName === defaultModel && modelNames.get(keyOf(defaultHarness, defaultModel))
      return {
        ...project,
        branch: branch || branches.get(id) || '',
        ...(name && { defaultModelName: name }),
      }
    }),
    sessions: fresh.sessions.map(session => {
      const { projectId, branch, harness, model, modelName } = session
      const name = modelName === model && modelNames.get(keyOf(harness, model))
      return {
        ...session,
        branch: branch || branches.get(projectId) || '',
        ...(name && { modelName: name }),
      }
    }),
  }
}

function pinnedFirst(projects: readonly DesktopProject[]): DesktopProject[] {
  const inOrder = sortNewestFirst(projects)
  return [...inOrder.filter(({ isPinned }) => isPinned), ...inOrder.filter(({ isPinned }) => !isPinned)]
}
