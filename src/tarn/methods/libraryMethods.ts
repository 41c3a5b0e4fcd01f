// Methods for the computer's library: files that the user attached, and files that agents saved or created.
import { t } from '@/i18n'
import type { ComputerClient } from '../adapter/computerClient'
import type { FeatureModule } from '../adapter/computerFeatureModule'
import { expectUnchanged, expectUnchangedOrDeleted } from '../adapter/expectUnchanged'
import { NOT_FOUND_CODE, TarnRpcError } from '../link/requestErrors'
import { done, doneIf, type RequestOptionsWithTimeout } from '../link/validatedRequests'
import { flag, id, list, number, optional, or, record, type ShapeValidator, text } from '../shapes/shapes'
import { type LibraryFolderRow, type LibraryRecord, type LibraryRow, libraryOf } from '../words/fileLibrary'

const textOrNull = or<string | null>(text, null)
const libraryRecord: ShapeValidator<LibraryRecord> = record({
  id,
  title: or(text, ''),
  mimeType: optional(text),
  size: or(number, 0),
  path: or<string | null>(id, null),
  mediaJobId: optional(text),
  mediaImageIndex: optional(number),
  favorite: or(flag, false),
  folderId: textOrNull,
  trashedAt: textOrNull,
  updatedAt: or(text, ''),
  kind: or(text, ''),
  source: or(text, ''),
})
const libraryResponse = record({
  items: or(list(libraryRecord), []),
  folders: or(list(record({ id, title: or(text, '') })), []),
})

const SYNC_TIMEOUT_MS = 120_000

interface FilesParams {
  ids: readonly string[]
}

type FileChangeTag =
  'library.favorite' | 'library.move' | 'library.rename' | 'library.trash' | 'library.restore'

/**
 * Creates a method that changes files. If the response is lost, `isDone` checks whether a file was changed as
 * requested. The file is null if it no longer exists.
 */
const createFileChangeMethod =
  <Params extends FilesParams | { id: string }>(
    tag: FileChangeTag,
    isDone: (file: LibraryRecord | null, params: Params) => boolean,
  ) =>
  (computer: ComputerClient, params: Params) =>
    computer.sendOnce(tag, params, done, async () => {
      const { items } = await computer.query('library.list', { includeTrashed: true }, libraryResponse)
      const ids = 'ids' in params ? params.ids : [params.id]
      return doneIf(ids.every(each => isDone(items.find(({ id }) => id === each) ?? null, params)))
    })

/** Reads the current library, in the form that screens use. */
async function fetchRows(computer: ComputerClient, options: RequestOptionsWithTimeout) {
  const { items, folders } = await computer.query(
    'library.list',
    { includeTrashed: true },
    libraryResponse,
    options,
  )
  return libraryOf(items, folders)
}

export const libraryModule = {
  methods: {
    /** Includes files in the trash. `deliveredOnly` leaves out files that agents didn't deliver to the user. */
    'library.list': (computer: ComputerClient, { deliveredOnly }: { deliveredOnly?: boolean }) =>
      fetchLibrary(computer, deliveredOnly === true),

    /** Searches the computer for files that aren't in the library yet, and returns the updated library. */
    async 'library.sync'(computer: ComputerClient) {
      await computer.query('library.sync', {}, done, { timeoutMs: SYNC_TIMEOUT_MS })
      return fetchLibrary(computer, false)
    },

    'library.favorite': createFileChangeMethod<FilesParams & { favorite: boolean }>(
      'library.favorite',
      (file, { favorite }) => file?.favorite === favorite,
    ),
    /** Moves files to a folder. If `folderId` is null, the files are moved out of all folders. */
    'library.move': createFileChangeMethod<FilesParams & { folderId: string | null }>(
      'library.move',
      (file, { folderId }) => file?.folderId === folderId,
    ),
    'library.rename': createFileChangeMethod<{ id: string; title: string }>(
      'library.rename',
      (file, { title }) => file?.title === title.trim(),
    ),
    'library.trash': createFileChangeMethod<FilesParams>('library.trash', file => !!file?.trashedAt),
    'library.restore': createFileChangeMethod<FilesParams>(
      'library.restore',
      file => file?.trashedAt === null,
    ),
    /**
     * Deletes files from the trash for good. Fails if one of them has changed or was restored since the user saw it.
     */
    'library.delete': (computer: ComputerClient, { seen: seenFiles }: { seen: readonly LibraryRow[] }) => {
      const ids = seenFiles.map(({ id }) => id)
      const fetchRemaining = async (options: RequestOptionsWithTimeout) =>
        (await fetchRows(computer, options)).items.filter(({ id }) => ids.includes(id))
      return computer.sendIfUnchanged(
        'library.delete',
        { ids },
        done,
        async options => doneIf((await fetchRemaining(options)).length === 0),
        async options => {
          const stateOf = ({ trashed, updatedAt }: LibraryRow) => [trashed, updatedAt]
          for (const file of await fetchRemaining(options)) {
            const seenFile = seenFiles.find(({ id }) => id === file.id)
            expectUnchanged(seenFile && stateOf(seenFile), stateOf(file))
          }
        },
      )
    },

    /** The folder's id is derived from the command id, so a retry can't create a second folder. */
    'library.createFolder': (computer: ComputerClient, { title }: { title: string }, commandId: string) =>
      computer.sendWithRetry(
        'library.createFolder',
        { id: `lf_${commandId.replaceAll('-', '')}`, title },
        done,
      ),
    'library.renameFolder': (computer: ComputerClient, folder: { id: string; title: string }) =>
      computer.sendOnce('library.renameFolder', folder, done, async options => {
        const current = await fetchFolder(computer, folder.id, options)
        return doneIf(current?.title === folder.title.trim())
      }),
    /**
     * Deletes the folder, but not its files. Fails if the folder has changed since the user saw it, because nobody can
     * tell afterwards which files were in it.
     */
    'library.deleteFolder': (computer: ComputerClient, { seen: seenFolder }: { seen: LibraryFolderRow }) =>
      computer.sendIfUnchanged(
        'library.deleteFolder',
        { id: seenFolder.id },
        done,
        async options => doneIf(!(await fetchFolder(computer, seenFolder.id, options))),
        async options =>
          expectUnchangedOrDeleted(seenFolder, await fetchFolder(computer, seenFolder.id, options)),
      ),
  },
} satisfies FeatureModule

const fetchFolder = async (computer: ComputerClient, folderId: string, options: RequestOptionsWithTimeout) =>
  (await fetchRows(computer, options)).folders.find(({ id }) => id === folderId)

interface LibraryCache {
  records: ReadonlyMap<string, LibraryRecord>
  /**
   * The running request for the complete library, if there is one. Callers that need a file wait for it instead of
   * sending another.
   */
  pendingRead: Promise<unknown> | null
}

const cacheByComputer = new WeakMap<ComputerClient, LibraryCache>()

async function fetchLibrary(computer: ComputerClient, deliveredOnly: boolean) {
  const payload = { includeTrashed: true, ...(deliveredOnly && { deliveredOnly }) }
  const cache = cacheByComputer.get(computer) ?? { records: new Map(), pendingRead: null }
  cacheByComputer.set(computer, cache)
  const response = computer.query('library.list', payload, libraryResponse)
  if (!deliveredOnly) cache.pendingRead = response
  try {
    const { items, folders } = await response
    const records = new Map(items.map(item => [item.id, item]))
    // A partial list must not remove the records of the other files.
    cache.records = deliveredOnly ? new Map([...cache.records, ...records]) : records
    return libraryOf(items, folders)
  } finally {
    if (cache.pendingRead === response) cache.pendingRead = null
  }
}

/**
 * Returns a file of the library. Uses the cached library if possible, so that a page of thumbnails doesn't request the
 * library once for each image.
 */
export async function libraryItem(
  computer: ComputerClient,
  libraryId: string,
): Promise<LibraryRecord & { path: string }> {
  const findCached = () => cacheByComputer.get(computer)?.records.get(libraryId)
  const cached = findCached()
  if (!cached) await (cacheByComputer.get(computer)?.pendingRead ?? fetchLibrary(computer, false))
  const item = cached ?? findCached()
  if (!item) throw new TarnRpcError(t('That file is no longer in the library.'), NOT_FOUND_CODE)
  if (!item.path) throw new TarnRpcError(t('This file is not on your computer.'), NOT_FOUND_CODE)
  return { ...item, path: item.path }
}
