// Keeps the lists of the computer fresh. What did not change stays the same object, row by row and list by list,
// so that a quiet computer redraws nothing and writes nothing.
import { plainFailure } from '@/i18n/failures/plainFailure'
import { restOfCatalog, withKnownNames } from '@/tarn/adapter/catalog'
import type { Catalog, SessionSummary } from '@/tarn/adapter/records'
import { isListedThread, sessionRow } from '@/tarn/adapter/rows'
import type { TarnAdapter } from '@/tarn/adapter/tarnAdapter'
import { TarnRpcError, UPDATE } from '@/tarn/link/failures'
import type { Pairing } from '@/tarn/pairing/records'
import { sameItems } from '@/tarn/sameItems'
import { structuralEqual } from '@/tarn/structuralEqual'
import type { Connection } from './connection'

export class CatalogReads {
  /** When the last good one ended. */
  lastGoodAt = 0
  /** Chats that are listed however old they are. */
  private readonly alsoListed = new Set<string>()
  private isCompleting = false
  private running: { of: Pairing; done: Promise<void> } | null = null
  private readonly connection: Connection

  constructor(connection: Connection) {
    this.connection = connection
  }

  /** One at a time: whoever asks during a read waits for that one. */
  refresh(): Promise<void> {
    const pairing = this.connection.pairing.current
    if (!pairing || this.connection.value().removed) return Promise.resolve()
    if (this.running?.of !== pairing) {
      const done = this.read(pairing).finally(() => {
        if (this.running?.of === pairing) this.running = null
      })
      this.running = { of: pairing, done }
    }
    return this.running.done
  }

  /** `chat` is its row until the computer is read again. */
  listAlso(chat: SessionSummary): void {
    this.alsoListed.add(chat.id)
    const { catalog } = this.connection.value()
    if (catalog.sessions.some(({ id }) => id === chat.id)) return
    this.connection.update({ catalog: { ...catalog, sessions: [...catalog.sessions, chat] } })
  }

  /** For after a change: a read that is under way may have looked before it. */
  readAnew(): Promise<void> {
    return this.running ? this.running.done.then(() => this.refresh()) : this.refresh()
  }

  private async read(pairing: Pairing): Promise<void> {
    const { connection } = this
    const { adapters, clock } = connection.phone
    const adapter = adapters.adapterFor(pairing)
    const { link, live } = adapter
    const isOpen = () => link.currentState === 'open'
    const isOver = () => connection.pairing.current !== pairing || connection.value().removed
    try {
      const { catalog, selection, command } = connection.value()
      const newest = await command('workspace.list', {
        tarnbots: catalog.tarnbots,
        hiddenProjectIds: selection?.hiddenProjectIds,
      })
      if (isOver()) return
      const fresh = this.withOlder(newest, adapter)
      const linkOpen = isOpen()
      const ok = linkOpen || !isEmpty(fresh) || isEmpty(connection.value().catalog)
      connection.report({ kind: 'read', ok, linkOpen })
      // A computer that went away while it started had nothing to tell yet.
      if (!ok) return
      const rest = restOfCatalog(adapter)
      this.publish(pairing, rest ? withKnownNames(fresh, connection.value().catalog) : fresh)
      if (rest) this.readAfter(rest)
      this.lastGoodAt = clock.now()
      // Lists that were current stay so while another connection takes over.
      const isCurrent = live.isTold && { catalogIsCurrent: true }
      if (linkOpen) connection.update({ error: null, incompatible: false, ...isCurrent })
    } catch (failure) {
      if (isOver()) return
      connection.report({ kind: 'read', ok: false, linkOpen: isOpen() })
      const incompatible = failure instanceof TarnRpcError && failure.code === UPDATE
      connection.update({ error: plainFailure(failure), ...(incompatible && { incompatible }) })
    }
  }

  /** As they are now. One that was deleted or archived is in no list. */
  private withOlder(newest: Catalog, adapter: TarnAdapter): Catalog {
    if (this.alsoListed.size === 0) return newest
    const listed = new Set(newest.sessions.map(({ id }) => id))
    const older = [...this.alsoListed].flatMap(id => {
      const thread = listed.has(id) ? undefined : adapter.live.threads.get(id)
      return thread && isListedThread(thread) ? sessionRow(adapter, thread) : []
    })
    return { ...newest, sessions: [...newest.sessions, ...older] }
  }

  /** Once: what the computer can't tell then either is left to the next reading. */
  private async readAfter(rest: Promise<boolean>): Promise<void> {
    const isMore = rest.catch(() => false)
    if (this.isCompleting) return
    this.isCompleting = true
    if (await isMore) await this.refresh()
    this.isCompleting = false
  }

  private publish({ desktop }: Pairing, fresh: Catalog): void {
    const held = this.connection.value().catalog
    const catalog = mergedCatalog(held, fresh)
    if (catalog === held) return
    this.connection.update({ catalog })
    try {
      this.connection.phone.stored.writeCatalog(desktop.fingerprint, JSON.stringify(catalog))
    } catch {
      // A full store costs the next start its lists, not this one.
    }
  }
}

function isEmpty({ projects, tarnbots, sessions }: Catalog): boolean {
  return projects.length + tarnbots.length + sessions.length === 0
}

function mergedCatalog(held: Catalog, fresh: Catalog): Catalog {
  const merged = {
    ...fresh,
    projects: sameItems(held.projects, fresh.projects),
    tarnbots: sameItems(held.tarnbots, fresh.tarnbots),
    sessions: sameItems(held.sessions, fresh.sessions),
    ...(held.open && structuralEqual(held.open, fresh.open) && { open: held.open }),
    ...(fresh.hubChats && { hubChats: sameItems(held.hubChats ?? [], fresh.hubChats) }),
  }
  return structuralEqual(held, merged) ? held : merged
}
