// All that lies in the space of one computer, as its lists show it. It is there at once from the last time, and a
// source that fails costs nothing of what was known of it.
import type { Stop } from '@/tarn/clock'
import { Listeners } from '@/tarn/listeners'
import type { Command } from '@/tarn/methods/vocabulary'
import {
  anything,
  flag,
  id,
  list,
  nullable,
  number,
  optional,
  or,
  record,
  type Shape,
  text,
} from '@/tarn/shapes/shapes'
import {
  mergeSpaceItems,
  SPACE_ITEM_KINDS,
  type SpaceItemKind,
  type SpaceItemSummary,
  sortByUpdated,
} from '@/tarn/space/items'
import { type PageSpace, pageSpace } from '@/tarn/space/records'
import { structuralEqual } from '@/tarn/structuralEqual'

export interface ShelfState {
  /** Null while nothing is known. */
  items: readonly SpaceItemSummary[] | null
  spaces: readonly PageSpace[]
  libraryFolders: readonly { id: string; title: string }[]
  /** Why the last reading lacks something. */
  error: unknown
}

/** Where the list is kept until the next start. */
interface ShelfMemory {
  read<Value>(name: string, shape: Shape<Value>): Value | null
  keep(name: string, value: unknown): void
}

const KEPT_AS = 'space'
/** Without them the list would put its documents in order under the user's finger. */
const FOLDERS_KEPT_AS = { spaces: 'space-folders', libraryFolders: 'space-library' }
/** The store reads it before the first frame. */
const MOST_KEPT = 65_536

const missing = or<string | null>(text, null)
const kind: Shape<SpaceItemKind> = or(
  value => SPACE_ITEM_KINDS.find(known => known === value) ?? 'page',
  'page',
)
const libraryFolder = record({ id, title: or(text, '') })
const keptItem: Shape<SpaceItemSummary> = record({
  id,
  title: or(text, ''),
  kind,
  pinned: or(flag, false),
  revision: or(number, 1),
  spaceId: missing,
  parentPageId: missing,
  rootPageId: nullable(text),
  sourceThreadId: missing,
  sourceType: or<SpaceItemSummary['sourceType']>(text as Shape<SpaceItemSummary['sourceType']>, 'page'),
  icon: anything,
  excerpt: optional(text),
  thumbnailUri: optional(text),
  libraryFolderId: nullable(text),
  libraryMediaPath: optional(text),
  libraryMimeType: optional(text),
  librarySize: optional(number),
  outputPath: optional(text),
  workspaceRoot: optional(text),
  threadTitle: optional(text),
  trashedAt: missing,
  createdAt: or(text, ''),
  updatedAt: or(text, ''),
})

export class SpaceShelf {
  private now: ShelfState
  private readonly listeners = new Listeners()
  private readonly command: Command
  private readonly memory: ShelfMemory
  private loads = 0
  /** The last load that came to its end. */
  private ended = 0

  constructor(command: Command, memory: ShelfMemory) {
    this.command = command
    this.memory = memory
    this.now = {
      items: memory.read(KEPT_AS, list(keptItem)),
      spaces: memory.read(FOLDERS_KEPT_AS.spaces, list(pageSpace)) ?? [],
      libraryFolders: memory.read(FOLDERS_KEPT_AS.libraryFolders, list(libraryFolder)) ?? [],
      error: null,
    }
  }

  readonly snapshot = (): ShelfState => this.now
  readonly subscribe = (listener: () => void): Stop => this.listeners.add(listener)

  /** Reads everything anew. Never rejects; of two at once only the one that began last counts. */
  async load(): Promise<void> {
    const load = ++this.loads
    const { command } = this
    const [pages, apps, library, spaces] = await Promise.allSettled([
      command('pages.list', {}),
      command('pageApps.list', {}),
      command('library.list', { deliveredOnly: true }),
      command('pages.spaces', {}),
    ])
    if (load !== this.loads) return
    this.ended = load
    const failed = [pages, apps, library, spaces].find(source => source.status === 'rejected')
    const error = failed ? failed.reason : null
    if (pages.status === 'rejected' && apps.status === 'rejected' && library.status === 'rejected') {
      this.tell({ ...this.now, error })
      return
    }
    const imported = answerOf(library)?.items.filter(({ source }) => source === 'user:import')
    const fresh = mergeSpaceItems(answerOf(pages)?.pages ?? [], [], answerOf(apps)?.apps, imported)
    const unread = new Set([
      ...(pages.status === 'rejected' ? ['page'] : []),
      ...(apps.status === 'rejected' ? ['app'] : []),
      ...(library.status === 'rejected' ? ['library'] : []),
    ])
    const ids = new Set(fresh.map(item => item.id))
    const kept = (this.now.items ?? []).filter(item => unread.has(item.sourceType) && !ids.has(item.id))
    this.tell({
      items: sortByUpdated([...fresh, ...kept]),
      spaces: answerOf(spaces)?.spaces ?? this.now.spaces,
      libraryFolders: answerOf(library)?.folders ?? this.now.libraryFolders,
      error,
    })
    this.keep()
  }

  /** Reads everything if nothing is known or on its way. */
  async warm(): Promise<void> {
    if (this.now.items === null && this.loads === this.ended) await this.load()
  }

  /** What says the same as before stays the same object, so that nothing is drawn again. */
  private tell(next: ShelfState): void {
    const before = this.now
    const still = <Part>(was: Part, is: Part) => (structuralEqual(was, is) ? was : is)
    const items = still(before.items, next.items)
    const spaces = still(before.spaces, next.spaces)
    const libraryFolders = still(before.libraryFolders, next.libraryFolders)
    const isSame =
      items === before.items && spaces === before.spaces && libraryFolders === before.libraryFolders
    if (isSame && next.error === before.error) return
    this.now = { items, spaces, libraryFolders, error: next.error }
    this.listeners.tell()
  }

  private keep(): void {
    const { items, spaces, libraryFolders } = this.now
    this.memory.keep(KEPT_AS, firstThatFit(items ?? []))
    this.memory.keep(FOLDERS_KEPT_AS.spaces, firstThatFit(spaces))
    this.memory.keep(FOLDERS_KEPT_AS.libraryFolders, firstThatFit(libraryFolders))
  }
}

function firstThatFit<Item>(items: readonly Item[]): Item[] {
  let room = MOST_KEPT - 2
  return items.filter(item => {
    room -= JSON.stringify(item).length + 1
    return room >= 0
  })
}

const answerOf = <Value>(result: PromiseSettledResult<Value>) =>
  result.status === 'fulfilled' ? result.value : undefined
