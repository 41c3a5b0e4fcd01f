// One paired computer as the phone works with it: its link, its live picture, and the vocabulary in which every
// screen speaks to it. What the words do is in one file for each topic beside this one.

import type { Clock } from '../clock'
import { buildConversation } from '../conversation/buildConversation'
import type { TurnWindow } from '../conversation/paging'
import type { DesktopLink, LinkCredentials } from '../link/desktopLink'
import { TarnLive } from '../live/tarnLive'
import { callMethod } from '../methods/featureModule'
import { featureMethod, resolveFeatureConversation } from '../methods/featureModules'
import { ModelCache } from '../models/modelCache'
import { ModelChoices } from '../models/modelChoices'
import type { WorkspacePaths } from '../projects/chatHome'
import { Branches } from './branches'
import { coreMethod } from './coreMethods'
import type { DesktopCommand } from './desktopCommands'
import { Places } from './places'
import { unavailable } from './unavailable'
import type { UploadFile } from './uploads'
import { Watch } from './watch'

/** What the phone lends to every adapter. */
export interface AdapterFacilities {
  readonly clock: Clock
  /** A random UUID. */
  newId(): string
  openLink(credentials: LinkCredentials): DesktopLink
  /** For the few requests that don't go over the link. */
  readonly fetch: typeof globalThis.fetch
  readonly upload: UploadFile
  /** Notes how long conversations take to build, in builds that measure themselves. */
  timeBuild?<Built>(build: () => Built): Built
}

export class TarnAdapter {
  readonly credentials: LinkCredentials
  readonly phone: AdapterFacilities
  readonly link: DesktopLink
  readonly live: TarnLive
  /** The models that each agent offers. */
  readonly models: ModelCache
  /** Which agent, account and model a chat runs with. */
  readonly choices: ModelChoices
  readonly branches: Branches
  readonly places: Places
  private readonly watches = new Set<Watch>()
  /** The computer as lists name it. */
  readonly hostName: string

  constructor(credentials: LinkCredentials, phone: AdapterFacilities) {
    this.credentials = credentials
    this.phone = phone
    this.link = phone.openLink(credentials)
    this.live = new TarnLive(this.link, phone.clock)
    this.models = new ModelCache(this.link, this.live, phone.clock)
    this.choices = new ModelChoices(this.live, this.models)
    this.branches = new Branches(this.link, phone.clock)
    this.places = new Places(this)
    this.hostName = hostLabel(credentials.origin)
  }

  dispose(): void {
    this.models.dispose()
    for (const watch of this.watches) watch.close()
    this.live.dispose()
    this.link.dispose()
  }

  /** One word of the phone's vocabulary. A feature's own handling comes before the adapter's. */
  async request(name: string, params: object = {}, commandId: string = this.phone.newId()): Promise<unknown> {
    const method = featureMethod(name)
    return method ? callMethod(method, this, params, commandId) : this.core(name, params, commandId)
  }

  /** The adapter's own vocabulary. Nothing that it doesn't know is ever sent to the computer. */
  async core(name: string, params: object, commandId: string): Promise<unknown> {
    const resolved = await this.withThreadId(params)
    const method = coreMethod(name)
    if (!method) throw unavailable()
    return callMethod(method, this, resolved, commandId)
  }

  private async withThreadId(params: object): Promise<object> {
    const conversationId = 'conversationId' in params && params.conversationId
    if (typeof conversationId !== 'string') return params
    const threadId = await this.threadIdFor(conversationId)
    return threadId === conversationId ? params : { ...params, conversationId: threadId }
  }

  /** A conversation is a thread of the desktop, unless a feature knows its id to stand for another one. */
  async threadIdFor(conversationId: string): Promise<string> {
    return (await resolveFeatureConversation(this, conversationId)) ?? conversationId
  }

  /** Follows a conversation until the watch is closed. */
  async openWatch(conversationId: string, window: TurnWindow = {}): Promise<Watch> {
    const threadId = await this.threadIdFor(conversationId)
    const { clock, timeBuild = build => build() } = this.phone
    const watch = new Watch(threadId, window, this.live, clock, (thread, now) =>
      timeBuild(() => buildConversation(thread, now)),
    )
    this.watches.add(watch)
    watch.onClose(() => this.watches.delete(watch))
    return watch
  }

  /** The same id makes the computer do the same command only once. */
  dispatch(command: DesktopCommand, commandId: string = this.phone.newId()): Promise<unknown> {
    const createdAt = new Date(this.phone.clock.now()).toISOString()
    return this.link.request('orchestration.dispatchCommand', { ...command, commandId, createdAt })
  }

  workspacePaths(): Promise<WorkspacePaths> {
    return this.places.read()
  }

  /** The folder that work of a project or of its worktree happens in. */
  async cwd(projectId: string, worktreePath?: string | null): Promise<string> {
    if (worktreePath) return worktreePath
    await this.live.whenShellReady()
    const project = this.live.projects.get(projectId)
    if (!project) throw unavailable()
    return project.workspaceRoot
  }
}

function hostLabel(origin: string): string {
  try {
    return new URL(origin).hostname
  } catch {
    return origin
  }
}
