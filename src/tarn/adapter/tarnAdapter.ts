// One paired computer as the phone works with it: its link, its live picture, and the vocabulary in which every
// screen speaks to it. What the words do is in one file for each topic beside this one.

import { inTime, type Stop } from '../clock'
import type { Remembered } from '../computerMemory'
import { buildConversation } from '../conversation/buildConversation'
import type { TurnWindow } from '../conversation/paging'
import {
  type AskOptions,
  answerTo,
  ask,
  type CheckedLink,
  type Done,
  done,
  type ExpectSeen,
  follow,
  hearAll,
  type Look,
} from '../link/ask'
import type { ActionEnd, DesktopLink, LinkCredentials } from '../link/desktopLink'
import { CopyGone, ProjectGone, unreachable } from '../link/failures'
import { AT_ONCE_MS, type Reading, type Replacing, type Setting } from '../link/requestKinds'
import { Listeners } from '../listeners'
import { TarnLive } from '../live/tarnLive'
import { LISTS } from '../live/told'
import { ModelCache } from '../models/modelCache'
import { ModelChoices } from '../models/modelChoices'
import type { WorkspacePaths } from '../projects/chatHome'
import type { Shape } from '../shapes/shapes'
import { type OrUnread, orUnread } from '../unread'
import { lookThenAct } from './asSeen'
import { Branches } from './branches'
import { branchesOf } from './branchLists'
import { lookFor } from './commandLooks'
import type { Computer, PhoneFacilities } from './computer'
import { coreMethod } from './coreMethods'
import type { DeletingCommand, DesktopCommand } from './desktopCommands'
import {
  callMethod,
  type FeatureModule,
  featureMethod,
  featureTarnbots,
  resolveFeatureConversation,
} from './featureModule'
import { OpenRequests } from './openRequests'
import { Places } from './places'
import type { HubChat, Tarnbot } from './records'
import { RunsWith } from './runsWith'
import { CLOCKS_MS, forgetStops } from './stops'
import { TakenBack } from './takenBack'
import { unavailable } from './unavailable'
import { lookTwice, untilMade, untilSet, WAITING } from './untilKnown'
import { Watch } from './watch'

/**
 * So long the lists go before long chats over a new connection: what the user said may wait for them. By then it looks
 * itself whether it has arrived, and holds the chats back until it knows.
 */
const LISTS_FIRST_MS = 3000

export interface AdapterFacilities extends PhoneFacilities {
  openLink(credentials: LinkCredentials): DesktopLink
  /** What the phone keeps of the computer with this origin. */
  memoryOf(origin: string): Pick<Remembered, 'read' | 'keep'>
  /** Notes how long conversations take to build, in builds that measure themselves. */
  timeBuild?<Built>(build: () => Built): Built
}

/** The areas of the app that add their words to the adapter's own. Asked for late: the first frame needs none. */
export type Areas = () => readonly FeatureModule[]

export class TarnAdapter implements Computer {
  readonly credentials: LinkCredentials
  readonly phone: AdapterFacilities
  readonly link: DesktopLink
  readonly live: TarnLive
  readonly models: ModelCache
  readonly choices: ModelChoices
  readonly runsWith: RunsWith
  readonly branches: Branches
  readonly places: Places
  readonly listNews = new Listeners()
  /** Each with the conversation that it follows. */
  private readonly watches = new Map<Watch, string>()
  readonly hostName: string
  openThreadId: string | null = null
  private readonly areas: Areas
  private readonly open: OpenRequests
  private readonly takenBack: TakenBack

  constructor(credentials: LinkCredentials, phone: AdapterFacilities, areas: Areas) {
    this.areas = areas
    this.credentials = credentials
    this.phone = phone
    this.link = phone.openLink(credentials)
    this.live = new TarnLive(this.link, phone.clock)
    const { link, live } = this
    link.onState(state => {
      if (state !== 'open') live.told.interrupt()
    })
    link.onNewWay(() => {
      live.told.serveOver(link.connection)
      link.holdLongChats(inTime(phone.clock, LISTS_FIRST_MS, live.told.until(LISTS), unreachable))
    })
    link.onOldWay(() => void live.goOnOver(link.connection, () => hearAll(link)))
    this.models = new ModelCache(this.link, this.live, phone.clock)
    this.choices = new ModelChoices(this.live, this.models)
    this.branches = new Branches(this.link, phone.clock)
    this.places = new Places(this)
    this.hostName = hostLabel(credentials.origin)
    const memory = phone.memoryOf(credentials.origin)
    this.open = new OpenRequests(memory, this)
    this.runsWith = new RunsWith(memory, this)
    this.takenBack = new TakenBack(memory, this.live, (name, params) =>
      this.open.under(name, params, (wishes, id) => this.word(name, wishes, id)),
    )
  }

  hearAll(limitMs: number): Promise<void> {
    return hearAll(this.link, limitMs)
  }

  dispose(): void {
    forgetStops(this)
    this.runsWith.dispose()
    this.takenBack.dispose()
    this.models.dispose()
    for (const watch of this.watches.keys()) watch.close()
    this.live.dispose()
    this.link.dispose()
  }

  /** One word of the phone's vocabulary. A feature's own handling comes before the adapter's. */
  async request(name: string, params: object = {}, commandId?: string): Promise<unknown> {
    return commandId === undefined ? this.takenBack.request(name, params) : this.word(name, params, commandId)
  }

  private async word(name: string, params: object, commandId: string): Promise<unknown> {
    const method = featureMethod(this.areas(), name)
    if (!method) return this.core(name, params, commandId)
    // Screens have only the id of their conversation, also where a word asks for a thread.
    const resolved = 'threadId' in params ? await this.withThreadId(params, 'threadId') : params
    return callMethod(method, this, resolved, commandId)
  }

  /** The adapter's own vocabulary. Nothing that it doesn't know is ever sent to the computer. */
  async core(name: string, params: object, commandId: string): Promise<unknown> {
    const resolved = await this.withThreadId(await this.withThreadId(params, 'threadId'), 'conversationId')
    const method = coreMethod(name)
    if (!method) throw unavailable()
    return callMethod(method, this, resolved, commandId)
  }

  private async withThreadId(params: object, field: 'threadId' | 'conversationId'): Promise<object> {
    const conversationId: unknown = Reflect.get(params, field)
    if (typeof conversationId !== 'string') return params
    const threadId = await this.threadIdFor(conversationId)
    return threadId === conversationId ? params : { ...params, [field]: threadId }
  }

  /** A conversation is a thread of the desktop, unless a feature knows its id to stand for another one. */
  async threadIdFor(conversationId: string): Promise<string> {
    return (await resolveFeatureConversation(this.areas(), this, conversationId)) ?? conversationId
  }

  /** Follows a conversation until the watch is closed. */
  async openWatch(conversationId: string, window: TurnWindow = {}): Promise<Watch> {
    this.open.opened([conversationId])
    const threadId = await this.threadIdFor(conversationId)
    const { clock, timeBuild = build => build() } = this.phone
    const watch = new Watch(threadId, window, this.live, clock, (thread, now) =>
      timeBuild(() => buildConversation(thread, now)),
    )
    this.watches.set(watch, conversationId)
    if (threadId !== this.openThreadId) this.listNews.tell()
    this.openThreadId = threadId
    watch.onClose(() => this.watches.delete(watch))
    return watch
  }

  readonly ask: CheckedLink['ask'] = (...question) => ask(this.link, ...question)

  readonly make: CheckedLink['make'] = async (tag, payload, shape, { look, askedAt, ...options } = {}) => {
    const { clock, computerTime = time => time } = this.phone
    const since = computerTime(askedAt ?? clock.now()) - CLOCKS_MS
    const made = look && (() => lookTwice(clock, limits => look(since, limits)))
    const send = (limits: AskOptions) => answerTo(this.link, tag, payload, shape, { ...limits, ...options })
    return (askedAt !== undefined && (await made?.())) || untilMade(send, made)
  }

  readonly set: CheckedLink['set'] = (tag, payload, shape, look, options) =>
    this.change(tag, payload, shape, look, null, options)

  readonly replace: CheckedLink['replace'] = (...change) => this.change(...change)

  private change<Answer>(
    tag: Setting | Replacing | 'orchestration.dispatchCommand',
    payload: object,
    shape: Shape<Answer>,
    look: Look<Answer> | null,
    expectSeen: ExpectSeen | null,
    given?: AskOptions,
  ): Promise<Answer> {
    const send = (limits?: AskOptions) => {
      const options = { ...limits, ...given }
      const { leavesWithinMs = AT_ONCE_MS, isWanted = () => true } = options
      const leave = (more?: AskOptions) => answerTo(this.link, tag, payload, shape, { ...options, ...more })
      if (!expectSeen) return leave()
      return lookThenAct(this, leavesWithinMs, expectSeen, (_, now) =>
        leave({ ...now, isWanted: () => now.isWanted() && isWanted() }),
      )
    }
    return look ? untilSet(this.phone.clock, send, look) : send()
  }

  follow<Item>(
    tag: Reading | Setting,
    payload: object,
    shape: Shape<Item>,
    onItems: (items: readonly Item[]) => void,
    after?: (() => void) | ActionEnd,
  ): Stop {
    return follow(this.link, tag, payload, shape, onItems, after)
  }

  readonly dispatch: Computer['dispatch'] = (
    command,
    commandId = this.phone.newId(),
    { once = false, ...options } = {},
  ) => {
    const payload = this.toldNow(command, commandId)
    const send = (limits?: AskOptions) =>
      answerTo(this.link, 'orchestration.dispatchCommand', payload, done, { ...limits, ...options })
    if (once) return send(WAITING)
    const look = lookFor(this, command)
    return look ? untilSet(this.phone.clock, send, look) : untilMade(send)
  }

  delete(command: DeletingCommand, expectSeen: ExpectSeen, commandId: string): Promise<Done> {
    const payload = this.toldNow(command, commandId)
    return this.change('orchestration.dispatchCommand', payload, done, lookFor(this, command), expectSeen)
  }

  private toldNow(command: DesktopCommand | DeletingCommand, commandId: string): object {
    const { clock, computerTime = time => time } = this.phone
    // A message dated by a clock that is ahead would stand below its own answer.
    const createdAt = new Date(computerTime(clock.now())).toISOString()
    return { ...command, commandId, createdAt }
  }

  workspacePaths(): Promise<WorkspacePaths> {
    return this.places.read()
  }

  async cwd(projectId: string, worktreePath?: string | null): Promise<string> {
    await this.live.whenShellReady()
    // A chat that works in a folder has it from the computer.
    for (const thread of this.live.threads.values())
      if (worktreePath && thread.worktreePath === worktreePath) return worktreePath
    const project = this.live.projects.get(projectId)
    // Without a folder, the work would happen wherever the computer stands.
    if (!project?.workspaceRoot) throw new ProjectGone()
    if (!worktreePath) return project.workspaceRoot
    // An address can name any folder, and a message would have an agent work there.
    for (const fresh of [false, true]) {
      const { branches } = await branchesOf(this, project.workspaceRoot, { fresh })
      if (branches.some(branch => branch.worktreePath === worktreePath)) return worktreePath
    }
    throw new CopyGone()
  }

  async tarnbots(earlier: readonly Tarnbot[]): Promise<OrUnread<Tarnbot[]>> {
    const tarnbots = await orUnread(featureTarnbots(this.areas(), this, earlier))
    this.moveWatches()
    this.runsWith.findAgain()
    return tarnbots
  }

  hubChats(): HubChat[] {
    return this.areas().flatMap(({ hubChats }) => hubChats?.(this) ?? [])
  }

  /** One that started afresh may go on in another thread: whoever has its chat open goes along. */
  private moveWatches(): void {
    for (const [watch, conversationId] of this.watches) {
      this.threadIdFor(conversationId).then(
        threadId => watch.moveTo(threadId),
        () => {},
      )
    }
  }
}

function hostLabel(origin: string): string {
  try {
    return new URL(origin).hostname
  } catch {
    return origin
  }
}
