// The folders of a project as far as they were read: one level at a time, and one level ahead of what is seen, so that
// a folder opens at once. What was read earlier is shown first, and read anew when it is opened.
import { detailedFailure } from '@/i18n/failures/detailedFailure'
import type { Stop } from '@/tarn/clock'
import { Listeners } from '@/tarn/listeners'
import type { FolderEntry } from '@/tarn/methods/files'
import { sameList } from '@/tarn/sameItems'
import { structuralEqual } from '@/tarn/structuralEqual'

/** Gives what lies in a folder. The top folder is the empty path. */
type ReadFolder = (path: string) => Promise<readonly FolderEntry[]>

export interface FileTreeRow {
  path: string
  entry: FolderEntry
  /** 0 at the top. */
  depth: number
  expanded: boolean
  /** It was pressed, and is still being read. */
  loading: boolean
  /** Why an open folder shows nothing. */
  error?: string
}

export interface FileTreeState {
  rows: readonly FileTreeRow[]
  /** The top folder was read, or could not be. */
  ready: boolean
  error?: string
}

type FolderListing = { entries: readonly FolderEntry[] } | { error: string }

/** Reads ahead never fill the link: what the user asks for has to get through. */
const MAX_CONCURRENT_READS = 4

export class FolderTree {
  private readonly listings = new Map<string, FolderListing>()
  private readonly openPaths = new Set<string>()
  private readonly openingPaths = new Set<string>()
  private readonly pendingReads = new Map<string, Promise<void>>()
  /** Folders in sight that nobody has read, the next one last. */
  private prefetchQueue: string[] = []
  private readonly listeners = new Listeners()
  private state: FileTreeState = { rows: [], ready: false }
  private readonly read: ReadFolder

  constructor(read: ReadFolder) {
    this.read = read
  }

  readonly snapshot = (): FileTreeState => this.state

  readonly subscribe = (listener: () => void): Stop => this.listeners.add(listener)

  async refresh(): Promise<void> {
    // What couldn't be read ahead is tried again, too, as soon as the rest is there.
    for (const [path, listing] of this.listings) {
      if ('error' in listing && path && !this.openPaths.has(path)) this.listings.delete(path)
    }
    await Promise.all(['', ...this.openPaths].map(path => this.loadFolder(path)))
  }

  async toggle(path: string): Promise<void> {
    if (this.openingPaths.has(path)) return
    if (this.openPaths.delete(path)) return this.updateVisibleRows()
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

  /** One folder is never asked for twice at a time, whoever wants it. */
  private loadFolder(path: string): Promise<void> {
    const running = this.pendingReads.get(path)
    if (running) return running
    const reading = this.read(path)
      .then(
        entries => void this.listings.set(path, { entries }),
        failure => {
          // What was there is worth more than the news that it can't be read again.
          const previous = this.listings.get(path)
          if (previous && 'entries' in previous) return
          this.listings.set(path, { error: detailedFailure(failure) })
        },
      )
      .then(() => {
        this.pendingReads.delete(path)
        // What lies in a closed folder changes no row, and among a thousand of them each would look at all.
        if (path === '' || this.openPaths.has(path)) this.updateVisibleRows()
        else this.prefetchFolders()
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
    this.prefetchFolders()
  }

  private prefetchFolders(): void {
    // Nobody waits for the next level of a tree that isn't shown.
    while (this.listeners.count > 0 && this.pendingReads.size < MAX_CONCURRENT_READS) {
      const path = this.prefetchQueue.pop()
      if (path === undefined) return
      if (!this.listings.has(path)) void this.loadFolder(path)
    }
  }
}
