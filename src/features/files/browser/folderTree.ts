// Loads and caches the folders of a project, one level per request. Visible folders are loaded in advance, so that they
// open at once.
import { detailedFailure } from '@/i18n/failures/detailedFailureText'
import type { Stop } from '@/tarn/clock'
import { ListenerSet } from '@/tarn/listeners'
import type { FolderEntry } from '@/tarn/methods/fileMethods'
import { sameList } from '@/tarn/reuseUnchangedItems'
import { structuralEqual } from '@/tarn/structuralEqual'

/** Returns the entries of a folder. The top folder has an empty path. */
type ReadFolder = (path: string) => Promise<readonly FolderEntry[]>

export interface FileTreeRow {
  path: string
  entry: FolderEntry
  /** 0 at the top. */
  depth: number
  expanded: boolean
  /** The user has opened the folder, but its content hasn't loaded yet. */
  loading: boolean
  /** Why the content of an open folder couldn't be loaded. */
  error?: string
}

export interface FileTreeState {
  rows: readonly FileTreeRow[]
  /** The top folder has loaded, or has failed to load. */
  ready: boolean
  error?: string
}

type FolderListing = { entries: readonly FolderEntry[] } | { error: string }

/** Maximum number of requests while folders are loaded in advance. More would delay the folders that the user opens. */
const MAX_CONCURRENT_READS = 4

export class FolderTree {
  private readonly listings = new Map<string, FolderListing>()
  private readonly openPaths = new Set<string>()
  private readonly openingPaths = new Set<string>()
  private readonly pendingReads = new Map<string, Promise<void>>()
  /** Visible folders that haven't been loaded yet. The next one to load is at the end. */
  private prefetchQueue: string[] = []
  private readonly listeners = new ListenerSet()
  private state: FileTreeState = { rows: [], ready: false }
  private readonly readFolder: ReadFolder

  constructor(readFolder: ReadFolder) {
    this.readFolder = readFolder
  }

  readonly snapshot = (): FileTreeState => this.state

  readonly subscribe = (listener: () => void): Stop => this.listeners.add(listener)

  async refresh(): Promise<void> {
    // Delete the errors of closed folders that were loaded in advance, so that these folders are loaded again.
    for (const [path, listing] of this.listings) {
      if ('error' in listing && path && !this.openPaths.has(path)) this.listings.delete(path)
    }
    await Promise.all(['', ...this.openPaths].map(path => this.loadFolder(path)))
  }

  async toggle(path: string): Promise<void> {
    if (this.openingPaths.has(path)) return
    if (this.openPaths.delete(path)) return this.updateVisibleRows()
    // If the folder is already loaded, show it at once and update it in the meantime.
    if (this.listings.has(path)) void this.loadFolder(path)
    else {
      this.openingPaths.add(path)
      this.updateVisibleRows()
      await this.loadFolder(path)
      this.openingPaths.delete(path)
    }
    this.openPaths.add(path)
    this.updateVisibleRows()
  }

  /** Callers that need the same folder at the same time share one request. */
  private loadFolder(path: string): Promise<void> {
    const running = this.pendingReads.get(path)
    if (running) return running
    const reading = this.readFolder(path)
      .then(
        entries => void this.listings.set(path, { entries }),
        failure => {
          // If loading a folder again fails, its previous content is more useful than an error.
          const previous = this.listings.get(path)
          if (previous && 'entries' in previous) return
          this.listings.set(path, { error: detailedFailure(failure) })
        },
      )
      .then(() => {
        this.pendingReads.delete(path)
        // Update the rows only if the folder is open. Checking all rows for each of a thousand closed folders would be
        // slow.
        if (path === '' || this.openPaths.has(path)) this.updateVisibleRows()
        else this.prefetchVisibleFolders()
      })
    this.pendingReads.set(path, reading)
    return reading
  }

  private updateVisibleRows(): void {
    const previousRows = new Map(this.state.rows.map(row => [row.path, row]))
    const rows: FileTreeRow[] = []
    const toPrefetch: string[] = []
    const walk = (folder: string, depth: number) => {
      const listing = this.listings.get(folder)
      if (!listing || !('entries' in listing)) return
      for (const entry of listing.entries) {
        const path = folder ? `${folder}/${entry.name}` : entry.name
        const expanded = entry.isDir && this.openPaths.has(path)
        const childListing = entry.isDir ? this.listings.get(path) : undefined
        const error = expanded && childListing && 'error' in childListing ? childListing.error : undefined
        const row = {
          path,
          entry,
          depth,
          expanded,
          loading: this.openingPaths.has(path),
          ...(error && { error }),
        }
        const previous = previousRows.get(path)
        rows.push(previous && structuralEqual(previous, row) ? previous : row)
        if (entry.isDir && !childListing) toPrefetch.push(path)
        if (expanded) walk(path, depth + 1)
      }
    }
    walk('', 0)
    const top = this.listings.get('')
    const error = top && 'error' in top ? top.error : undefined
    const state = {
      rows: sameList(this.state.rows, rows),
      ready: top !== undefined,
      ...(error && { error }),
    }
    if (!structuralEqual(state, this.state)) {
      this.state = state
      this.listeners.notify()
    }
    this.prefetchQueue = toPrefetch.reverse()
    this.prefetchVisibleFolders()
  }

  private prefetchVisibleFolders(): void {
    // Don't load ahead while the tree isn't visible.
    while (this.listeners.count > 0 && this.pendingReads.size < MAX_CONCURRENT_READS) {
      const path = this.prefetchQueue.pop()
      if (path === undefined) return
      if (!this.listings.has(path)) void this.loadFolder(path)
    }
  }
}
