// The folders of a project as far as they were read: one level at a time, and one level ahead of what is seen, so that
// a folder opens at once. What was read earlier is shown first, and read anew when it is opened.
import { saidFailure } from '@/i18n/failures/saidFailure'
import type { Stop } from '@/tarn/clock'
import { Listeners } from '@/tarn/listeners'
import type { FolderEntry } from '@/tarn/methods/files'
import { heldList } from '@/tarn/sameItems'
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

type Listing = { entries: readonly FolderEntry[] } | { error: string }

/** Reads ahead never fill the link: what the user asks for has to get through. */
const MOST_READS = 4

export class FolderTree {
  private readonly folders = new Map<string, Listing>()
  private readonly open = new Set<string>()
  private readonly opening = new Set<string>()
  private readonly reads = new Map<string, Promise<void>>()
  /** Folders in sight that nobody has read, the next one last. */
  private ahead: string[] = []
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
    for (const [path, listing] of this.folders) {
      if ('error' in listing && path && !this.open.has(path)) this.folders.delete(path)
    }
    await Promise.all(['', ...this.open].map(path => this.load(path)))
  }

  async toggle(path: string): Promise<void> {
    if (this.opening.has(path)) return
    if (this.open.delete(path)) return this.changed()
    if (this.folders.has(path)) void this.load(path)
    else {
      this.opening.add(path)
      this.changed()
      await this.load(path)
      this.opening.delete(path)
    }
    this.open.add(path)
    this.changed()
  }

  /** One folder is never asked for twice at a time, whoever wants it. */
  private load(path: string): Promise<void> {
    const running = this.reads.get(path)
    if (running) return running
    const reading = this.read(path)
      .then(
        entries => void this.folders.set(path, { entries }),
        failure => {
          // What was there is worth more than the news that it can't be read again.
          const held = this.folders.get(path)
          if (held && 'entries' in held) return
          this.folders.set(path, { error: saidFailure(failure) })
        },
      )
      .then(() => {
        this.reads.delete(path)
        // What lies in a closed folder changes no row, and among a thousand of them each would look at all.
        if (path === '' || this.open.has(path)) this.changed()
        else this.readAhead()
      })
    this.reads.set(path, reading)
    return reading
  }

  private changed(): void {
    const known = new Map(this.state.rows.map(row => [row.path, row]))
    const rows: FileTreeRow[] = []
    const ahead: string[] = []
    const walk = (folder: string, depth: number) => {
      const listing = this.folders.get(folder)
      if (!listing || !('entries' in listing)) return
      for (const entry of listing.entries) {
        const path = folder ? `${folder}/${entry.name}` : entry.name
        const expanded = entry.isDir && this.open.has(path)
        const inside = entry.isDir ? this.folders.get(path) : undefined
        const error = expanded && inside && 'error' in inside ? inside.error : undefined
        const row = { path, entry, depth, expanded, loading: this.opening.has(path), ...(error && { error }) }
        const before = known.get(path)
        rows.push(before && structuralEqual(before, row) ? before : row)
        if (entry.isDir && !inside) ahead.push(path)
        if (expanded) walk(path, depth + 1)
      }
    }
    walk('', 0)
    const top = this.folders.get('')
    const error = top && 'error' in top ? top.error : undefined
    const state = {
      rows: heldList(this.state.rows, rows),
      ready: top !== undefined,
      ...(error && { error }),
    }
    if (!structuralEqual(state, this.state)) {
      this.state = state
      this.listeners.tell()
    }
    this.ahead = ahead.reverse()
    this.readAhead()
  }

  private readAhead(): void {
    // Nobody waits for the next level of a tree that isn't shown.
    while (this.listeners.count > 0 && this.reads.size < MOST_READS) {
      const path = this.ahead.pop()
      if (path === undefined) return
      if (!this.folders.has(path)) void this.load(path)
    }
  }
}
