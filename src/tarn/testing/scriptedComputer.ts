// An adapter for tests, with the test in the part of the computer behind it.

import type { FileToUpload } from '../adapter/computer'
import type { FeatureModule } from '../adapter/featureModule'
import { TarnAdapter } from '../adapter/tarnAdapter'
import type { Stop } from '../clock'
import { ComputerMemory } from '../computerMemory'
import type { DesktopLink, LinkState, WakeKind } from '../link/desktopLink'
import { Listeners } from '../listeners'
import type { DesktopProject, Thread } from '../live/records'
import { recordOf } from '../tools/payload'
import { ManualClock } from './manualClock'
import { ScriptedLink } from './scriptedLink'
import { storeIn } from './storeIn'

class WholeLink extends ScriptedLink implements DesktopLink {
  currentState: LinkState = 'open'
  readonly hasEverOpened = true
  isOutdated = false
  readonly wakes: (WakeKind | undefined)[] = []
  disposed = false
  private readonly listeners = new Set<(state: LinkState) => void>()

  become(state: LinkState): void {
    this.currentState = state
    for (const listener of this.listeners) listener(state)
  }

  onState(listener: (state: LinkState) => void): Stop {
    this.listeners.add(listener)
    return () => this.listeners.delete(listener)
  }

  connection = { since: 0 }
  readonly newWays = new Listeners()
  onNewWay = (listener: () => void) => this.newWays.add(listener)
  readonly oldWays = new Listeners()
  onOldWay = (listener: () => void) => this.oldWays.add(listener)

  /** Another connection serves. */
  moves(): void {
    this.connection = { since: 0 }
    this.newWays.tell()
  }

  hasCapability = () => true
  isSilent = false
  holdLongChats: DesktopLink['holdLongChats'] = until => void until.catch(() => {})

  wake(kind?: WakeKind): void {
    this.wakes.push(kind)
  }

  dispose(): void {
    this.disposed = true
  }
}

export class ScriptedComputer {
  readonly clock = new ManualClock()
  /** What the phone keeps of it. */
  readonly kept: Map<string, string>
  readonly link = new WholeLink()
  readonly uploads: FileToUpload[] = []
  /** The answer to every upload. */
  uploaded: { status: number; text: string } | 'lost' | 'silence' = { status: 200, text: '{"id":"file-1"}' }
  readonly adapter: TarnAdapter
  /** Threads, in order. */
  pinned: string[] = []
  private ids = 0

  /** It knows the adapter's own words, and those of the areas that the test is about. */
  constructor(areas: readonly FeatureModule[] = [], kept = new Map<string, string>()) {
    this.kept = kept
    this.link.answer('orchestration.dispatchCommand', () => 'taken')
    this.link.answer('server.getConfig', () => ({ homeDir: '/home/me', chatWorkspaceRoot: null }))
    this.link.answer('git.status', () => ({ branch: 'main' }))
    this.adapter = new TarnAdapter(
      { origin: 'http://desk:4870', bearer: 'secret' },
      {
        clock: this.clock,
        newId: () => `id-${++this.ids}`,
        openLink: () => this.link,
        memoryOf: origin => new ComputerMemory(storeIn(this.kept)).of(origin),
        fetch: async () => new Response(null, { status: 404 }),
        upload: async file => {
          this.uploads.push(file)
          const answer = this.uploaded
          if (answer === 'lost') throw new Error('lost')
          if (answer !== 'silence') return answer
          return new Promise((_, reject) => file.signal?.addEventListener('abort', () => reject('aborted')))
        },
      },
      () => areas,
    )
  }

  private tellsAgain = () => {}

  /** Over another connection it tells its lists anew. */
  getsNewWay(): void {
    this.link.moves()
    this.tellsAgain()
  }

  shows(projects: DesktopProject[], threads: Thread[] = []): void {
    this.tellsAgain = () => this.shows(projects, threads)
    const sidebarOrderItems = this.pinned.map((id, sortOrder) => {
      return { itemType: 'thread', key: `thread:${id}`, destination: 'pinned', sectionId: null, sortOrder }
    })
    const snapshot = { projects, threads, sidebarOrderItems, sidebarOrderRevision: 1 }
    this.link.push('orchestration.subscribeShell', { kind: 'snapshot', snapshot })
  }

  /** Of every thread in full. */
  showsThread(thread: Thread): void {
    this.link.push('orchestration.subscribeThread', { kind: 'snapshot', snapshot: { thread } })
  }

  /** What it was told to do, without the ids and times that every command carries. */
  get commands(): object[] {
    return this.link.requests
      .filter(({ tag }) => tag === 'orchestration.dispatchCommand')
      .map(({ payload }) => {
        const { commandId: _, createdAt: __, ...command } = recordOf(payload)
        return command
      })
  }
}
