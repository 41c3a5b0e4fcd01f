// The lists that the phone opens with: the computer's projects, Tarnbots and newest chats.
import type { DesktopProject, Thread } from '../live/records'
import { placesOf } from '../projects/chatHome'
import { ifRead, isUnread } from '../unread'
import type { Computer } from './computer'
import type { Catalog, Tarnbot } from './records'
import { containerRow, isBusy, isListedThread, newestFirst, projectRow, sessionRow } from './rows'
import { wishOf } from './standing'

export const NEWEST_CHATS = 60
const ORDER_FRESH_MS = 20_000
/** The computer tells the order of pins only with all of its chats: on a phone's data plan, some 2 kB a second will do. */
const ORDER_MS_PER_CHAT = 500

interface Shown {
  /** As the phone shows them. */
  tarnbots?: readonly Tarnbot[]
  hiddenProjectIds?: readonly string[]
}

export async function readCatalog(
  computer: Computer,
  { tarnbots: earlier = [], hiddenProjectIds = [] }: Shown = {},
): Promise<Catalog> {
  const { live, models, places, phone } = computer
  await live.whenShellReady()
  // Neither keeps this list waiting: the next one shows what they bring.
  if (!models.snapshot()) models.loadModels().catch(() => {})
  const orderFreshMs = Math.max(ORDER_FRESH_MS, live.threads.size * ORDER_MS_PER_CHAT)
  if (live.sidebarOrderOlderThan(orderFreshMs)) live.refreshSidebarOrder().catch(() => {})
  const [tarnbots] = await Promise.all([computer.tarnbots(earlier), places.readForLists()])

  const now = phone.clock.now()
  const { own, containers } = placesOf(live.projects.values(), places.paths)
  const listed = [...live.threads.values()].filter(isListedThread)
  const busy = new Set(listed.filter(thread => isBusy(thread, now)).map(thread => thread.projectId))
  const shownIds = new Set([...own, ...containers].map(({ id }) => id))
  const shown = newestFirst(listed.filter(thread => shownIds.has(thread.projectId)))
  const used = new Set(shown.map(thread => thread.projectId))
  const isHidden = ({ projectId }: Thread) => hiddenProjectIds.includes(projectId)
  const newest = new Set([
    ...shown.slice(0, NEWEST_CHATS),
    ...shown.filter(thread => !isHidden(thread)).slice(0, NEWEST_CHATS),
  ])
  const open = live.threads.get(computer.openThreadId ?? '')
  const sessions = shown.filter(
    thread =>
      newest.has(thread) ||
      live.pinnedThreadIds.has(thread.id) ||
      thread === open ||
      wishOf(thread) ||
      isBusy(thread, now),
  )

  return {
    projects: [
      ...pinnedFirst(own).map(project => ({
        ...projectRow(computer, project, busy.has(project.id)),
        ...(used.has(project.id) && { hasChats: true as const }),
      })),
      ...containers.map(project => containerRow(computer, project, busy.has(project.id))),
    ],
    // The chat of one that seems to be gone would close.
    tarnbots: ifRead(tarnbots, [...earlier]),
    ...(isUnread(tarnbots) && { tarnbotsUnread: tarnbots.unreadBecause }),
    tarnbotTools: true,
    tarnbotFiles: true,
    sessions: sessions.map(thread => sessionRow(computer, thread)),
    ...(open && { open: sessionRow(computer, open) }),
    hubChats: computer.hubChats(),
    push: false,
  }
}

/**
 * What the last list had to leave open is on its way: branches, and the names of models. Resolves to whether the next
 * one can tell more. Null when nothing was left open.
 */
export function restOfCatalog({ models, branches }: Computer): Promise<boolean> | null {
  const names = models.snapshot() ? null : models.loadModels().then(() => models.snapshot() !== null)
  const rest = [names, branches.coming?.then(() => true)].filter(each => each != null)
  return rest.length > 0 ? Promise.all(rest).then(news => news.includes(true)) : null
}

/** What a list left open, as an earlier one told it. */
export function withKnownNames(fresh: Catalog, known: Catalog): Catalog {
  const keyOf = (harness = '', model = '') => `${harness}\n${model}`
  const names = new Map(known.sessions.map(each => [keyOf(each.harness, each.model), each.modelName]))
  const branches = new Map(known.projects.map(({ id, branch }) => [id, branch]))
  return {
    ...fresh,
    projects: fresh.projects.map(project => {
      const { id, branch, defaultHarness, defaultModel, defaultModelName } = project
      const name = defaultModelName === defaultModel && names.get(keyOf(defaultHarness, defaultModel))
      return {
        ...project,
        branch: branch || branches.get(id) || '',
        ...(name && { defaultModelName: name }),
      }
    }),
    sessions: fresh.sessions.map(session => {
      const { projectId, branch, harness, model, modelName } = session
      const name = modelName === model && names.get(keyOf(harness, model))
      return {
        ...session,
        branch: branch || branches.get(projectId) || '',
        ...(name && { modelName: name }),
      }
    }),
  }
}

function pinnedFirst(projects: readonly DesktopProject[]): DesktopProject[] {
  const inOrder = newestFirst(projects)
  return [...inOrder.filter(({ isPinned }) => isPinned), ...inOrder.filter(({ isPinned }) => !isPinned)]
}
