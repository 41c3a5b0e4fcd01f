// Keeps the lists of the computer fresh. What did not change stays the same object, row by row and list by list,
// so that a quiet computer redraws nothing and writes nothing.
import { plainFailure } from '@/i18n/failures/plainFailure'
import { fillMissingCatalogDetails, loadMissingCatalogDetails } from '@/tarn/adapter/catalog'
import type { Catalog, SessionSummary } from '@/tarn/adapter/records'
import { createSessionRow, isListedThread } from '@/tarn/adapter/rows'
import type { TarnAdapter } from '@/tarn/adapter/tarnAdapter'
import { TarnRpcError, UPDATE_REQUIRED_CODE } from '@/tarn/link/failures'
import type { Pairing } from '@/tarn/pairing/records'
import { sameItems } from '@/tarn/sameItems'
import { structuralEqual } from '@/tarn/structuralEqual'
import type { ComputerConnection } from './connection'

export class WorkspaceCatalogLoader {
  /** When the last good one ended. */
  lastSuccessAt = 0
  /** Chats that are listed however old they are. */
  private readonly alwaysListedChatIds = new Set<string>()
  private isLoadingDetails = false
  private currentRefresh: { of: Pairing; done: Promise<void> } | null = null
  private readonly connection: ComputerConnection

  constructor(connection: ComputerConnection) {
    this.connection = connection
  }

  /** One at a time: whoever asks during a read waits for that one. */
  refresh(): Promise<void> {
    const pairing = this.connection.pairingManager.current
    if (!pairing || this.connection.value().removed) return Promise.resolve()
    if (this.currentRefresh?.of !== pairing) {
      const done = this.readCatalog(pairing).finally(() => {
        if (this.currentRefresh?.of === pairing) this.currentRefresh = null
      })
      this.currentRefresh = { of: pairing, done }
    }
    return this.currentRefresh.done
  }

  /** `chat` is its row until the computer is read again. */
  keepChatListed(chat: SessionSummary): void {
    this.alwaysListedChatIds.add(chat.id)
    const { catalog } = this.connection.value()
    if (catalog.sessions.some(({ id }) => id === chat.id)) return
    this.connection.updateState({ catalog: { ...catalog, sessions: [...catalog.sessions, chat] } })
  }

  /** For after a change: a read that is under way may have looked before it. */
  refreshAfterChange(): Promise<void> {
    return this.currentRefresh ? this.currentRefresh.done.then(() => this.refresh()) : this.refresh()
  }

  private async readCatalog(pairing: Pairing): Promise<void> {
    const { connection } = this
    const { adapters, clock } = connection.services
    const adapter = adapters.adapterFor(pairing)
    const { link, live } = adapter
    const isOpen = () => link.currentState === 'open'
    const isObsolete = () => connection.pairingManager.current !== pairing || connection.value().removed
    try {
      const { catalog, selection, command } = connection.value()
      const newest = await command('workspace.list', {
        tarnbots: catalog.tarnbots,
        hiddenProjectIds: selection?.hiddenProjectIds,
      })
      if (isObsolete()) return
      const fresh = this.addAlwaysListedChats(newest, adapter)
      const linkOpen = isOpen()
      const ok = linkOpen || !isEmpty(fresh) || isEmpty(connection.value().catalog)
      connection.reportLinkEvent({ kind: 'read', ok, linkOpen })
      // A computer that went away while it started had nothing to tell yet.
      if (!ok) return
      const missingDetails = loadMissingCatalogDetails(adapter)
      this.publishCatalog(
        pairing,
        missingDetails ? fillMissingCatalogDetails(fresh, connection.value().catalog) : fresh,
      )
      if (missingDetails) this.refreshAfterDetailsLoad(missingDetails)
      this.lastSuccessAt = clock.now()
      // Lists that were current stay so while another connection takes over.
      const isCurrent = live.hasSyncedLists && { catalogIsCurrent: true }
      if (linkOpen) connection.updateState({ error: null, incompatible: false, ...isCurrent })
    } catch (failure) {
      if (isObsolete()) return
      connection.reportLinkEvent({ kind: 'read', ok: false, linkOpen: isOpen() })
      const incompatible = failure instanceof TarnRpcError && failure.code === UPDATE_REQUIRED_CODE
      connection.updateState({ error: plainFailure(failure), ...(incompatible && { incompatible }) })
    }
  }

  /** As they are now. One that was deleted or archived is in no list. */
  private addAlwaysListedChats(newest: Catalog, adapter: TarnAdapter): Catalog {
    if (this.alwaysListedChatIds.size === 0) return newest
    const listed = new Set(newest.sessions.map(({ id }) => id))
    const alwaysListed = [...this.alwaysListedChatIds].flatMap(id => {
      const thread = listed.has(id) ? undefined : adapter.live.threads.get(id)
      return thread && isListedThread(thread) ? createSessionRow(adapter, thread) : []
    })
    return { ...newest, sessions: [...newest.sessions, ...alwaysListed] }
  }

  /** Once: what the computer can't tell then either is left to the next reading. */
  private async refreshAfterDetailsLoad(whenDetailsLoaded: Promise<boolean>): Promise<void> {
    const hasNewDetails = whenDetailsLoaded.catch(() => false)
    if (this.isLoadingDetails) return
    this.isLoadingDetails = true
    if (await hasNewDetails) await this.refresh()
    this.isLoadingDetails = false
  }

  private publishCatalog({ desktop }: Pairing, fresh: Catalog): void {
    const current = this.connection.value().catalog
    const catalog = mergeCatalogs(current, fresh)
    if (catalog === current) return
    this.connection.updateState({ catalog })
    try {
      this.connection.services.pairingStore.writeCatalog(desktop.fingerprint, JSON.stringify(catalog))
    } catch {
      // A full store costs the next start its lists, not this one.
    }
  }
}

function isEmpty({ projects, tarnbots, sessions }: Catalog): boolean {
  return projects.length + tarnbots.length + sessions.length === 0
}

function mergeCatalogs(current: Catalog, fresh: Catalog): Catalog {
  const merged = {
    ...fresh,
    projects: sameItems(current.projects, fresh.projects),
    tarnbots: sameItems(current.tarnbots, fresh.tarnbots),
    sessions: sameItems(current.sessions, fresh.sessions),
    ...(current.open && structuralEqual(current.open, fresh.open) && { open: current.open }),
    ...(fresh.hubChats && { hubChats: sameItems(current.hubChats ?? [], fresh.hubChats) }),
  }
  return structuralEqual(current, merged) ? current : merged
}
