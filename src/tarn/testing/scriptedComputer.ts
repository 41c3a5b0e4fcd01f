// An adapter for tests that play the role of the computer.

import type { FileToUpload } from '../adapter/computerClient'
import type { FeatureModule } from '../adapter/computerFeatureModule'
import { TarnAdapter } from '../adapter/tarnAdapter'
import type { Stop } from '../clock'
import type { DesktopRpcLink, LinkState, WakeKind } from '../link/desktopRpcLink'
import { ListenerSet } from '../listeners'
import type { DesktopProject, Thread } from '../live/projectAndThreadRecords'
import { ComputerStores } from '../perComputerStorage'
import { recordOrEmpty } from '../tools/payloadValues'
import { createMapStore } from './createMapStore'
import { ManualClock } from './manualClock'
import { ScriptedLink } from './scriptedLink'

/**
 * Adds the state of the connection to the scripted requests and streams. It is open from the
 * start, and changes only when a test says so.
 */
class ScriptedDesktopLink extends ScriptedLink implements DesktopRpcLink {
  currentState: LinkState = 'open'
  readonly hasEverOpened = true
  isDesktopAppOutdated = false
  readonly wakes: (WakeKind | undefined)[] = []
  disposed = false
  private readonly listeners = new Set<(state: LinkState) => void>()

  setState(state: LinkState): void {
    // The state is set before the listeners run, so one that reads `currentState` sees the new
    // value. Setting the same state again notifies them again.
    this.currentState = state
    for (const listener of this.listeners) listener(state)
  }

  onState(listener: (state: LinkState) => void): Stop {
    // A listener is not told the current state when it registers, only later ones.
    this.listeners.add(listener)
    return () => this.listeners.delete(listener)
  }

  connection = { since: 0 }
  readonly newConnectionListeners = new ListenerSet()
  onNewConnection = (listener: () => void) => this.newConnectionListeners.add(listener)
  readonly resumeListeners = new ListenerSet()
  onConnectionResumed = (listener: () => void) => this.resumeListeners.add(listener)

  /** Replaces the connection with a new one. */
  switchConnection(): void {
    // The new object has the same content as the old one, so only its identity shows that the
    // connection changed. It is in place before the listeners hear of it.
    this.connection = { since: 0 }
    this.newConnectionListeners.notify()
  }

  hasCapability = () => true
  isComputerUnresponsive = false
  /**
   * Holds nothing back. The empty catch keeps a rejected promise from surfacing as an unhandled
   * rejection.
   */
  deferLargeStreams: DesktopRpcLink['deferLargeStreams'] = until => void until.catch(() => {})

  wake(kind?: WakeKind): void {
    this.wakes.push(kind)
  }

  dispose(): void {
    this.disposed = true
  }
}

/**
 * Runs a real adapter on a manual clock, a scripted link and storage in a map. Tests push lists
 * and threads to it and then read `commands`, `uploads` or the link's requests.
 */
export class ScriptedComputer {
  readonly clock = new ManualClock()
  /** What the phone has stored about this computer. */
  readonly storedTexts: Map<string, string>
  readonly link = new ScriptedDesktopLink()
  readonly uploads: FileToUpload[] = []
  /** The response to every upload. */
  uploadResponse: { status: number; text: string } | 'lost' | 'silence' = {
    status: 200,
    text: '{"id":"file-1"}',
  }
  readonly adapter: TarnAdapter
  /** Ids of the pinned threads, in order. */
  pinnedThreadIds: string[] = []
  /**
   * The first id is "id-1". Each computer counts for itself.
   */
  private ids = 0

  /** Supports the adapter's own methods, and those of the given areas. */
  constructor(areas: readonly FeatureModule[] = [], storedTexts = new Map<string, string>()) {
    this.storedTexts = storedTexts
    // Set before the adapter exists, because a request without a responder fails. A test can call
    // `respond` again with the same tag to replace any of these.
    this.link.respond('orchestration.dispatchCommand', () => 'taken')
    this.link.respond('server.getConfig', () => ({ homeDir: '/home/me', chatWorkspaceRoot: null }))
    this.link.respond('git.status', () => ({ branch: 'main' }))
    this.adapter = new TarnAdapter(
      { origin: 'http://desk:4870', bearer: 'secret' },
      {
        clock: this.clock,
        newId: () => `id-${++this.ids}`,
        // Opening again returns the same link, so its requests and responders carry over.
        openLink: () => this.link,
        computerStoreOf: origin => new ComputerStores(createMapStore(this.storedTexts)).of(origin),
        fetch: async () => new Response(null, { status: 404 }),
        upload: async file => {
          // Recorded before the outcome is decided, so lost and unanswered uploads are listed too.
          this.uploads.push(file)
          const answer = this.uploadResponse
          if (answer === 'lost') throw new Error('lost')
          if (answer !== 'silence') return answer
          // Stays pending until the upload is aborted. Without a signal it never settles.
          return new Promise((_, reject) => file.signal?.addEventListener('abort', () => reject('aborted')))
        },
      },
      () => areas,
    )
  }

  /**
   * Does nothing until `setLists` has been called once.
   */
  private resendLists = () => {}

  /** Replaces the connection with a new one, over which the computer sends its lists again. */
  switchConnection(): void {
    // The listeners go first, so that streams they open at once also receive the lists.
    this.link.switchConnection()
    this.resendLists()
  }

  setLists(projects: DesktopProject[], threads: Thread[] = []): void {
    // Calling `setLists` again, rather than keeping the snapshot, picks up pinned ids that changed
    // in between.
    this.resendLists = () => this.setLists(projects, threads)
    // With pinned ids ['b', 'a'], "thread:b" gets sort order 0 and "thread:a" gets 1.
    const sidebarOrderItems = this.pinnedThreadIds.map((id, sortOrder) => {
      return { itemType: 'thread', key: `thread:${id}`, destination: 'pinned', sectionId: null, sortOrder }
    })
    const snapshot = { projects, threads, sidebarOrderItems, sidebarOrderRevision: 1 }
    // Reaches only the streams that are open now. Nothing is kept for later ones.
    this.link.push('orchestration.subscribeShell', { kind: 'snapshot', snapshot })
  }

  /** Sends the complete thread to its open streams. */
  setThread(thread: Thread): void {
    for (const { payload, onValues } of this.link.openStreams('orchestration.subscribeThread')) {
      if (recordOrEmpty(payload).threadId === thread.id)
        onValues([{ kind: 'snapshot', snapshot: { thread } }])
    }
  }

  /** The commands that the computer has received, without the ids and times that every command has. */
  get commands(): object[] {
    return this.link.requests
      .filter(({ tag }) => tag === 'orchestration.dispatchCommand')
      .map(({ payload }) => {
        // The ids and times are dropped so that tests can compare commands whole.
        const { commandId: _, createdAt: __, ...command } = recordOrEmpty(payload)
        return command
      })
  }
}
