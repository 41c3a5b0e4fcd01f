// Keeps the computer's lists up to date. Reuses the objects of unchanged rows and lists, so that they aren't rendered
// or saved again.
import { plainFailure } from '@/i18n/failures/plainFailureText'
import { isListedThread, toSessionSummary } from '@/tarn/adapter/listedProjectsAndChats'
import {
  fillMissingModelsAndBranches,
  loadMissingModelsAndBranches,
} from '@/tarn/adapter/readWorkspaceCatalog'
import type { TarnAdapter } from '@/tarn/adapter/tarnAdapter'
import type { Catalog, SessionSummary } from '@/tarn/adapter/workspaceCatalog'
import { TarnRpcError, UPDATE_REQUIRED_CODE } from '@/tarn/link/requestErrors'
import type { Pairing } from '@/tarn/pairing/pairedComputerRecords'
import { sameItems } from '@/tarn/reuseUnchangedItems'
import { structuralEqual } from '@/tarn/structuralEqual'
import type { ComputerConnection } from './connection'

export class ProjectAndChatListsLoader {
  /** When the last successful refresh ended. */
  lastSuccessAt = 0
  /** Ids of chats that stay listed even if they aren't among the newest. */
  private readonly alwaysListedChatIds = new Set<string>()
  private isLoadingDetails = false
  private currentRefresh: { of: Pairing; done: Promise<void> } | null = null
  private readonly connection: ComputerConnection

  constructor(connection: ComputerConnection) {
    this.connection = connection
  }

  /** Refreshes the lists, or waits for a refresh that is already running. */
  refresh(): Promise<void> {
    const pairing = this.connection.pairingManager.current
    if (!pairing || this.connection.value().removed) return Promise.resolve()
    if (this.currentRefresh?.of !== pairing) {
      const done = this.loadCatalog(pairing).finally(() => {
        if (this.currentRefresh?.of === pairing) this.currentRefresh = null
      })
      this.currentRefresh = { of: pairing, done }
    }
    return this.currentRefresh.done
  }

  /** Keeps a chat in the list from now on. Until the next refresh, its row shows the data in `chat`. */
  addAlwaysListedChat(chat: SessionSummary): void {
    this.alwaysListedChatIds.add(chat.id)
    const { catalog } = this.connection.value()
    if (catalog.sessions.some(({ id }) => id === chat.id)) return
    this.connection.updateState({ catalog: { ...catalog, sessions: [...catalog.sessions, chat] } })
  }

  /**
   * Call this after a change. A refresh that is already running may have read the lists before the change, so another
   * one follows.
   */
  refreshAfterChange(): Promise<void> {
    return this.currentRefresh ? this.currentRefresh.done.then(() => this.refresh()) : this.refresh()
  }

  private async loadCatalog(pairing: Pairing): Promise<void> {
    const { connection } = this
    const { computerAdapters, clock } = connection.dependencies
    const adapter = computerAdapters.adapterFor(pairing)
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
      const fresh = this.withAlwaysListedChats(newest, adapter)
      const linkOpen = isOpen()
      const hasReadLists = linkOpen || !isEmpty(fresh) || isEmpty(connection.value().catalog)
      connection.updateConnectionStatus({ kind: 'read', ok: hasReadLists, linkOpen })
      // The connection was lost before the computer had sent its lists, so keep the current ones.
      if (!hasReadLists) return
      const missingDetails = loadMissingModelsAndBranches(adapter)
      this.publishCatalog(
        pairing,
        missingDetails ? fillMissingModelsAndBranches(fresh, connection.value().catalog) : fresh,
      )
      if (missingDetails) this.refreshAfterDetailsLoad(missingDetails)
      this.lastSuccessAt = clock.now()
      // Never set `catalogIsCurrent` to false here. `hasSyncedLists` is false while a new connection replaces the old
      // one, although the lists are still current.
      const isCurrent = live.hasSyncedLists && { catalogIsCurrent: true }
      if (linkOpen) connection.updateState({ error: null, incompatible: false, ...isCurrent })
    } catch (failure) {
      if (isObsolete()) return
      connection.updateConnectionStatus({ kind: 'read', ok: false, linkOpen: isOpen() })
      const incompatible = failure instanceof TarnRpcError && failure.code === UPDATE_REQUIRED_CODE
      connection.updateState({ error: plainFailure(failure), ...(incompatible && { incompatible }) })
    }
  }

  /** Adds the chats in `alwaysListedChatIds`, in their current state. Deleted and archived chats are left out. */
  private withAlwaysListedChats(newest: Catalog, adapter: TarnAdapter): Catalog {
    if (this.alwaysListedChatIds.size === 0) return newest
    const listed = new Set(newest.sessions.map(({ id }) => id))
    const alwaysListed = [...this.alwaysListedChatIds].flatMap(id => {
      const thread = listed.has(id) ? undefined : adapter.live.threads.get(id)
      return thread && isListedThread(thread) ? toSessionSummary(adapter, thread) : []
    })
    return { ...newest, sessions: [...newest.sessions, ...alwaysListed] }
  }

  /**
   * Refreshes once more when branches and model names have been loaded. Details that are still missing after that wait
   * for the next regular refresh.
   */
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
      this.connection.dependencies.pairingStore.writeWorkspaceCatalog(
        desktop.fingerprint,
        JSON.stringify(catalog),
      )
    } catch {
      // Ignore the error. If the phone's storage is full, the only effect is that the next start begins with older
      // lists.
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
