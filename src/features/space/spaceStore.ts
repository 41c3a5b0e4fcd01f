// All that lies in the space of one computer, as its lists show it. It is there at once from the last time, and a
// source that fails costs nothing of what was known of it.
import type { Stop } from '@/tarn/clock'
import { Listeners } from '@/tarn/listeners'
import type { RunCommand } from '@/tarn/methods/command'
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
  sortByNewestUpdate,
} from '@/tarn/space/spaceItems'
import { type PageSpace, pageSpaceShape } from '@/tarn/space/spaceShapes'
import { structuralEqual } from '@/tarn/structuralEqual'

export interface SpaceState {
  /** Null while nothing is known. */
  items: readonly SpaceItemSummary[] | null
  spaces: readonly PageSpace[]
  libraryFolders: readonly { id: string; title: string }[]
  /** Why the last reading lacks something. */
  error: unknown
}

/** Where the list is kept until the next start. */
interface SpaceStorage {
  read<Value>(name: string, shape: Shape<Value>): Value | null
  write(name: string, value: unknown): void
}

const STORAGE_NAME = 'space'
/** Without them the list would put its documents in order under the user's finger. */
const FOLDER_STORAGE_NAMES = { spaces: 'space-folders', libraryFolders: 'space-library' }
/** The store reads it before the first frame. */
const MAX_STORED_CHARS = 65_536

const textOrNull = or<string | null>(text, null)
const itemKind: Shape<SpaceItemKind> = or(
  value => SPACE_ITEM_KINDS.find(known => known === value) ?? 'page',
  'page',
)
const libraryFolder = record({ id, title: or(text, '') })
const storedItem: Shape<SpaceItemSummary> = record({
  id,
  title: or(text, ''),
  kind: itemKind,
  pinned: or(flag, false),
  revision: or(number, 1),
  spaceId: textOrNull,
  parentPageId: textOrNull,
  rootPageId: nullable(text),
  sourceThreadId: textOrNull,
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
  trashedAt: textOrNull,
  createdAt: or(text, ''),
  updatedAt: or(text, ''),
})

export class SpaceStore {
  private state: SpaceState
  private readonly listeners = new Listeners()
  private readonly command: RunCommand
  private readonly storage: SpaceStorage
  private loadCount = 0
  /** The last load that came to its end. */
  private lastFinishedLoad = 0

  constructor(command: RunCommand, storage: SpaceStorage) {
    this.command = command
    this.storage = storage
    this.state = {
      items: storage.read(STORAGE_NAME, list(storedItem)),
      spaces: storage.read(FOLDER_STORAGE_NAMES.spaces, list(pageSpaceShape)) ?? [],
      libraryFolders: storage.read(FOLDER_STORAGE_NAMES.libraryFolders, list(libraryFolder)) ?? [],
      error: null,
    }
  }

  readonly snapshot = (): SpaceState => this.state
  readonly subscribe = (listener: () => void): Stop => this.listeners.add(listener)

  /** Reads everything anew. Never rejects; of two at once only the one that began last counts. */
  async load(): Promise<void> {
    const loadNumber = ++this.loadCount
    const { command } = this
    const [pages, apps, library, spaces] = await Promise.allSettled([
      command('pages.list', {}),
      command('pageApps.list', {}),
      command('library.list', { deliveredOnly: true }),
      command('pages.spaces', {}),
    ])
    if (loadNumber !== this.loadCount) return
    this.lastFinishedLoad = loadNumber
    const failed = [pages, apps, library, spaces].find(source => source.status === 'rejected')
    const error = failed ? failed.reason : null
    if (pages.status === 'rejected' && apps.status === 'rejected' && library.status === 'rejected') {
      this.setState({ ...this.state, error })
      return
    }
    const imported = valueIfFulfilled(library)?.items.filter(({ source }) => source === 'user:import')
    const fresh = mergeSpaceItems(
      valueIfFulfilled(pages)?.pages ?? [],
      [],
      valueIfFulfilled(apps)?.apps,
      imported,
    )
    const unavailableTypes = new Set([
      ...(pages.status === 'rejected' ? ['page'] : []),
      ...(apps.status === 'rejected' ? ['app'] : []),
      ...(library.status === 'rejected' ? ['library'] : []),
    ])
    const ids = new Set(fresh.map(item => item.id))
    const previousItems = (this.state.items ?? []).filter(
      item => unavailableTypes.has(item.sourceType) && !ids.has(item.id),
    )
    this.setState({
      items: sortByNewestUpdate([...fresh, ...previousItems]),
      spaces: valueIfFulfilled(spaces)?.spaces ?? this.state.spaces,
      libraryFolders: valueIfFulfilled(library)?.folders ?? this.state.libraryFolders,
      error,
    })
    this.saveState()
  }

  /** Reads everything if nothing is known or on its way. */
  async loadIfNeeded(): Promise<void> {
    if (this.state.items === null && this.loadCount === this.lastFinishedLoad) await this.load()
  }

  /** What says the same as before stays the same object, so that nothing is drawn again. */
  private setState(next: SpaceState): void {
    const before = this.state
    const reuseIfEqual = <Part>(previous: Part, current: Part) =>
      structuralEqual(previous, current) ? previous : current
    const items = reuseIfEqual(before.items, next.items)
    const spaces = reuseIfEqual(before.spaces, next.spaces)
    const libraryFolders = reuseIfEqual(before.libraryFolders, next.libraryFolders)
    const isSame =
      items === before.items && spaces === before.spaces && libraryFolders === before.libraryFolders
    if (isSame && next.error === before.error) return
    this.state = { items, spaces, libraryFolders, error: next.error }
    this.listeners.notify()
  }

  private saveState(): void {
    const { items, spaces, libraryFolders } = this.state
    this.storage.write(STORAGE_NAME, itemsThatFit(items ?? []))
    this.storage.write(FOLDER_STORAGE_NAMES.spaces, itemsThatFit(spaces))
    this.storage.write(FOLDER_STORAGE_NAMES.libraryFolders, itemsThatFit(libraryFolders))
  }
}

function itemsThatFit<Item>(items: readonly Item[]): Item[] {
  let remainingChars = MAX_STORED_CHARS - 2
  return items.filter(item => {
    remainingChars -= JSON.stringify(item).length + 1
    return remainingChars >= 0
  })
}

const valueIfFulfilled = <Value>(result: PromiseSettledResult<Value>) =>
  result.status === 'fulfilled' ? result.value : undefined
