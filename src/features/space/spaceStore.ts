// All items in the Space of one computer. The phone stores them, so that lists can show them immediately. If a source
// fails to load, its previous items stay.
import type { Stop } from '@/tarn/clock'
import { ListenerSet } from '@/tarn/listeners'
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
  type ShapeValidator,
  text,
} from '@/tarn/shapes/shapes'
import {
  mergeSpaceItems,
  SPACE_ITEM_KINDS,
  type SpaceItemKind,
  type SpaceItemSummary,
  sortByNewestUpdate,
} from '@/tarn/space/spaceItems'
import { type PageSpace, pageFolderShape } from '@/tarn/space/spaceResponseShapes'
import { structuralEqual } from '@/tarn/structuralEqual'

export interface SpaceContents {
  /** Null until the items are known. */
  items: readonly SpaceItemSummary[] | null
  /** False if some items are unknown, because the phone doesn't store a long list completely. */
  isComplete: boolean
  /** The folders for pages and apps. */
  spaces: readonly PageSpace[]
  /** The folders for imported files. */
  libraryFolders: readonly { id: string; title: string }[]
  /** Why the last load was incomplete, or null. */
  error: unknown
}

/** Stores the list for the next start of the app. */
interface SpaceStorage {
  read<Value>(name: string, shape: ShapeValidator<Value>): Value | null
  write(name: string, value: unknown): void
}

const STORAGE_NAME = 'space'
/** Name under which the phone stores whether parts of the list are missing in the stored one. */
const INCOMPLETE_STORAGE_NAME = 'space-incomplete'
/**
 * Names under which the folders are stored. Without stored folders, items would move into their folders after the
 * start, while the user is about to tap one.
 */
const FOLDER_STORAGE_NAMES = { spaces: 'space-folders', libraryFolders: 'space-library' }
/** Maximum length of the stored list. It is limited because the list is read before the first frame. */
const MAX_STORED_CHARS = 65_536

const textOrNull = or<string | null>(text, null)
const itemKind: ShapeValidator<SpaceItemKind> = or(
  value => SPACE_ITEM_KINDS.find(known => known === value) ?? 'page',
  'page',
)
const libraryFolder = record({ id, title: or(text, '') })
const storedItem: ShapeValidator<SpaceItemSummary> = record({
  id,
  title: or(text, ''),
  kind: itemKind,
  pinned: or(flag, false),
  revision: or(number, 1),
  spaceId: textOrNull,
  parentPageId: textOrNull,
  rootPageId: nullable(text),
  sourceThreadId: textOrNull,
  sourceType: or<SpaceItemSummary['sourceType']>(
    text as ShapeValidator<SpaceItemSummary['sourceType']>,
    'page',
  ),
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
  private state: SpaceContents
  private readonly listeners = new ListenerSet()
  private readonly command: RunCommand
  private readonly storage: SpaceStorage
  private loadCount = 0
  /** Number of the last load that has finished. */
  private lastFinishedLoad = 0

  constructor(command: RunCommand, storage: SpaceStorage) {
    this.command = command
    this.storage = storage
    const items = storage.read(STORAGE_NAME, list(storedItem))
    this.state = {
      items,
      isComplete: items !== null && !storage.read(INCOMPLETE_STORAGE_NAME, flag),
      spaces: storage.read(FOLDER_STORAGE_NAMES.spaces, list(pageFolderShape)) ?? [],
      libraryFolders: storage.read(FOLDER_STORAGE_NAMES.libraryFolders, list(libraryFolder)) ?? [],
      error: null,
    }
  }

  readonly snapshot = (): SpaceContents => this.state
  readonly subscribe = (listener: () => void): Stop => this.listeners.add(listener)

  /** Loads everything again. Never rejects. If several loads run at the same time, only the latest one counts. */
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
    const ids = new Set(fresh.map(idWithoutAppPrefix))
    const previousItems = (this.state.items ?? []).filter(
      item => unavailableTypes.has(item.sourceType) && !ids.has(idWithoutAppPrefix(item)),
    )
    this.setState({
      items: sortByNewestUpdate([...fresh, ...previousItems]),
      isComplete: unavailableTypes.size === 0 || this.state.isComplete,
      spaces: valueIfFulfilled(spaces)?.spaces ?? this.state.spaces,
      libraryFolders: valueIfFulfilled(library)?.folders ?? this.state.libraryFolders,
      error,
    })
    this.saveState()
  }

  /** Loads everything, unless the items are known or being loaded. */
  async loadIfNeeded(): Promise<void> {
    if (this.state.items === null && this.loadCount === this.lastFinishedLoad) await this.load()
  }

  /** Unchanged parts stay the same objects, so that React doesn't render them again. */
  private setState(next: SpaceContents): void {
    const before = this.state
    const reuseIfEqual = <Part>(previous: Part, current: Part) =>
      structuralEqual(previous, current) ? previous : current
    const items = reuseIfEqual(before.items, next.items)
    const spaces = reuseIfEqual(before.spaces, next.spaces)
    const libraryFolders = reuseIfEqual(before.libraryFolders, next.libraryFolders)
    const { isComplete, error } = next
    const isSame =
      items === before.items && spaces === before.spaces && libraryFolders === before.libraryFolders
    if (isSame && isComplete === before.isComplete && error === before.error) return
    this.state = { items, isComplete, spaces, libraryFolders, error }
    this.listeners.notify()
  }

  private saveState(): void {
    const { items, isComplete, spaces, libraryFolders } = this.state
    const storedItems = itemsThatFit(items ?? [])
    this.storage.write(STORAGE_NAME, storedItems)
    const isStoredCompletely = isComplete && storedItems.length === items?.length
    this.storage.write(INCOMPLETE_STORAGE_NAME, !isStoredCompletely)
    this.storage.write(FOLDER_STORAGE_NAMES.spaces, itemsThatFit(spaces))
    this.storage.write(FOLDER_STORAGE_NAMES.libraryFolders, itemsThatFit(libraryFolders))
  }
}

/** An app has the prefix "app:" if it comes from the list of pages, and no prefix if it comes from the list of apps. */
const idWithoutAppPrefix = ({ id }: SpaceItemSummary) => id.replace(/^app:/, '')

function itemsThatFit<Item>(items: readonly Item[]): Item[] {
  let remainingChars = MAX_STORED_CHARS - 2
  return items.filter(item => {
    remainingChars -= JSON.stringify(item).length + 1
    return remainingChars >= 0
  })
}

const valueIfFulfilled = <Value>(result: PromiseSettledResult<Value>) =>
  result.status === 'fulfilled' ? result.value : undefined
