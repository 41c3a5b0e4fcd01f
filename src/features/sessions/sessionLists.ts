// The workspace's lists: the computer's own, with what the user changed a moment ago already in place, and with
// new chats that still wait to be started.
import { ChangedSince } from '@/tarn/adapter/asSeen'
import type {
  Catalog,
  HubChat,
  HubWish,
  SessionSummary,
  Tarnbot,
  TarnbotChanges,
} from '@/tarn/adapter/records'
import { Choices } from '@/tarn/chosen'
import type { Stop } from '@/tarn/clock'
import { Listeners } from '@/tarn/listeners'
import type { ParamsOf } from '@/tarn/methods/vocabulary'
import type { StartChoice } from '@/tarn/models/startChoice'
import type { OutgoingMessage } from '@/tarn/outgoing/outgoingMessage'
import { selectedWorkspace } from '@/tarn/pairing/selection'
import { heldList, sameItems } from '@/tarn/sameItems'
import { startRow } from './startRow'
import { type ChosenOfTarnbot, chosenOf } from './tarnbotEdits'
import type { SessionOperations, WorkspaceLists } from './useWorkspace'
import type { WorkspaceCore } from './workspaceCore'

export const SESSION_PAGE = 30

const isWaiting = (chat: HubChat): chat is HubWish => chat.waiting !== undefined

/** Archived and deleted chats have no row as long as the computer may not have told of it yet. */
interface ChosenOfChat {
  title: string
  pinned: boolean | undefined
  removed: true
}

type ChatChange = `session.${'rename' | 'pin' | 'archive' | 'delete'}`

const NO_LISTS: WorkspaceLists = {
  projects: [],
  allProjects: [],
  routeProjects: [],
  allTarnbots: [],
  tarnbots: [],
  sessions: [],
  hubWishes: [],
  edited: session => session,
}

export class SessionLists {
  private readonly chosen = new Choices<ChosenOfChat>(() => this.showChosen())
  /**
   * Chats that weren't deleted for what was written there since. The user was told, also where a row, as one that was
   * searched for, still is the old one.
   */
  private readonly shownAnew = new Map<string, number>()
  /** Chats that are listed though they are old, or hidden with their project. */
  private readonly remembered = new Set<string>()
  /** The first messages whose chats the lists show. */
  private starting: readonly OutgoingMessage[] = []
  private edited: WorkspaceLists['edited'] = row => this.withChosen(row)
  private readonly chosenOfTarnbots = new Choices<ChosenOfTarnbot>(() => this.rebuild())
  private readonly listeners = new Listeners()
  private lists = NO_LISTS
  private readonly core: WorkspaceCore

  constructor(core: WorkspaceCore) {
    this.core = core
    this.rebuild()
  }

  readonly operations: SessionOperations = {
    listSessions: async (projectId, query, offset, more = {}) => {
      const wanted = { projectId, query, offset, limit: SESSION_PAGE, ...more }
      const page = await this.core.command('sessions.list', wanted)
      const { catalog, catalogIsCurrent } = this.core.connection.value()
      if (this.chosen.hearList([...page.sessions, ...catalog.sessions], catalogIsCurrent)) this.showChosen()
      return page
    },
    listModels: (projectId, conversationId) =>
      this.core.command('models.list', { projectId, ...(conversationId && { conversationId }) }),
    configureSession: async (conversationId, changes) => {
      if (this.isChosenForStart(conversationId, changes)) return
      await this.core.sendCommand('session.configure', { conversationId, ...changes })
    },
    rememberSession: session => {
      if (this.lists.sessions.some(({ id }) => id === session.id) || this.remembered.has(session.id)) return
      this.remembered.add(session.id)
      this.core.connection.value().listAlso(session)
      this.rebuild()
    },
    renameSession: (session, title) => this.rename(session, title),
    pinSession: (conversationId, pinned) => this.pin(conversationId, pinned),
    deleteSession: session => this.delete(session),
    archiveSession: id => this.archive(id),
    editTarnbot: (tarnbot, changes) => this.editTarnbot(tarnbot, changes),
  }

  subscribe(listener: () => void): Stop {
    return this.listeners.add(listener)
  }

  /** The same object until something in a list changed. */
  value(): WorkspaceLists {
    return this.lists
  }

  /** The user has archived or deleted it: the computer may tell of it a moment longer. */
  isRemoved(id: string): boolean {
    return this.chosen.over(id, {}).removed === true
  }

  /** After a change of the computer's lists, of what is hidden, of the chats that begin or of an edit. */
  rebuild(): void {
    const { catalog, catalogIsCurrent, selection } = this.core.connection.value()
    this.chosen.hearList(catalog.sessions, catalogIsCurrent)
    this.chosenOfTarnbots.hearList(catalog.tarnbots, catalogIsCurrent)
    const shown = selectedWorkspace(catalog, selection)
    const before = this.lists
    const allTarnbots = sameItems(
      before.allTarnbots,
      catalog.tarnbots.map(row => this.chosenOfTarnbots.over(row.id, row)),
    )
    const shownTarnbots = new Set(shown.tarnbots.map(({ id }) => id))
    const lists = {
      projects: heldList(before.projects, shown.projects.filter(isProject)),
      allProjects: heldList(before.allProjects, catalog.projects.filter(isProject)),
      routeProjects: catalog.projects,
      tarnbots: sameItems(
        before.tarnbots,
        allTarnbots.filter(({ id }) => shownTarnbots.has(id)),
      ),
      allTarnbots,
      sessions: sameItems(before.sessions, this.sessionsOf(catalog, shown)),
      open: catalog.open,
      hubWishes: sameItems(before.hubWishes, (shown.hubChats ?? []).filter(isWaiting)),
      edited: this.edited,
    }
    const isSame = (field: string) => Reflect.get(before, field) === Reflect.get(lists, field)
    if (Object.keys(lists).every(isSame)) return
    this.lists = lists
    this.listeners.tell()
  }

  /** Chats that begin with a message that waits stand in the lists. Any other message leaves these as they are. */
  followNewChats(): Stop {
    return this.core.outgoing.outbox.messages.subscribe(() => {
      if (heldList(this.starting, this.startingNow()) !== this.starting) this.rebuild()
    })
  }

  private startingNow(): readonly OutgoingMessage[] {
    return this.core.outgoing.outbox.messages.own().filter(({ start }) => start)
  }

  private sessionsOf(catalog: Catalog, shown: Catalog): SessionSummary[] {
    const shownIds = new Set(shown.sessions.map(({ id }) => id))
    const remembered = catalog.sessions.filter(({ id }) => this.remembered.has(id) && !shownIds.has(id))
    this.starting = this.startingNow()
    const starting = this.starting.filter(
      ({ conversationId: id }) => !shownIds.has(id) && !this.remembered.has(id),
    )
    return [...starting.map(startRow), ...shown.sessions, ...remembered].flatMap(
      row => this.withChosen(row) ?? [],
    )
  }

  private withChosen(row: SessionSummary): SessionSummary | null {
    const shown = this.chosen.over(row.id, row)
    return shown.removed ? null : shown
  }

  /** A copy of a large project takes minutes, and nothing can be done to its chat before it is there. */
  private async change<Name extends ChatChange>(
    name: Name,
    params: ParamsOf<Name> & { conversationId: string },
  ): Promise<void> {
    const { conversationId: id } = params
    if (this.listed(id)?.busy || (await this.core.beginning.get(id)) !== false)
      await this.core.sendCommand(name, params)
  }

  private async rename(row: SessionSummary, title: string): Promise<void> {
    const { id } = row
    if (this.isChosenForStart(id, { title })) return
    const reported = () => this.listed(id)?.title
    const before = reported()
    await this.change('session.rename', { conversationId: id, title })
    // What the computer has reported since is newer.
    if (reported() === before)
      await this.chosen.choose(id, this.listed(id) ?? row, { title }, Promise.resolve())
    this.core.connection.value().refresh()
  }

  private async pin(id: string, pinned: boolean): Promise<void> {
    const asking = this.change('session.pin', { conversationId: id, pinned })
    await this.chosen.choose(id, this.listed(id) ?? {}, { pinned: pinned || undefined }, asking)
    this.core.connection.value().refresh()
  }

  /** A chat begins with what is chosen for it, or has it as soon as it is there. False once the computer knows it. */
  private isChosenForStart(id: string, change: StartChoice): boolean {
    const { begins } = this.beginningOf(id)
    if (begins) this.core.outgoing.outbox.choose(begins.id, change)
    return begins !== undefined && !this.listed(id)
  }

  /** The first message of a chat that the computer may not have. */
  private beginningOf(id: string): { begins?: OutgoingMessage; neverLeft: boolean } {
    const begins = this.starting.find(({ conversationId }) => conversationId === id)
    return { begins, neverLeft: begins?.state === 'waiting' || begins?.state === 'uploading' }
  }

  private async archive(id: string): Promise<void> {
    const { begins, neverLeft } = this.beginningOf(id)
    // No archive has it, and its agent would set to work: its words go back to where new chats are written.
    if (begins && neverLeft) this.core.outgoing.outbox.cancelOutgoing(begins.id)
    else await this.remove(id, this.change('session.archive', { conversationId: id }))
  }

  private async delete(row: SessionSummary): Promise<void> {
    const { id } = row
    const { outgoing, connection } = this.core
    const { begins, neverLeft } = this.beginningOf(id)
    // Its first message would begin it anew.
    if (begins) outgoing.outbox.forgetChat(id)
    if (neverLeft) return
    const { saidAt } = row
    // 0 where nobody had written yet.
    const seen = saidAt === undefined ? {} : { saidAt: Math.max(saidAt, this.shownAnew.get(id) ?? 0) }
    try {
      await outgoing.whileDeleting([id], () =>
        this.remove(id, this.change('session.delete', { conversationId: id, seen })),
      )
    } catch (failure) {
      if (failure instanceof ChangedSince) {
        await connection.value().refresh()
        this.shownAnew.set(id, this.listed(id)?.saidAt ?? 0)
      }
      throw failure
    }
  }

  private async remove(id: string, asking: Promise<void>): Promise<void> {
    await this.chosen.choose(id, {}, { removed: true }, asking)
    this.core.connection.value().refresh()
  }

  /** As the computer tells it. */
  private listed(id: string): SessionSummary | undefined {
    return this.core.connection.value().catalog.sessions.find(row => row.id === id)
  }

  private async editTarnbot(tarnbot: Tarnbot, changes: TarnbotChanges): Promise<void> {
    const { id } = tarnbot
    const shown = this.lists.allTarnbots.find(row => row.id === id) ?? tarnbot
    const asking = this.core.command('tarnbot.update', { tarnbotId: id, ...changes })
    await this.chosenOfTarnbots.choose(id, shown, chosenOf(shown, changes), asking)
    this.core.connection.value().refresh()
  }

  /** Rows of a page are in none of the lists: it takes another function to have them drawn again. */
  private showChosen(): void {
    this.edited = row => this.withChosen(row)
    this.rebuild()
  }
}

const isProject = ({ container }: { container?: true }) => !container
