// The library: files that the user attached to messages or that agents created, with folders, favorites and a trash.
import path from 'node:path'
import type { Clock } from '../clock.ts'
import type { DesktopStateStorage } from '../desktopStateStorage.ts'
import { DEMO_HOME_FOLDER } from '../machine/demoDisk.ts'
import { mimeTypeOf } from '../machine/mimeTypes.ts'
import { createSampleFileLibrary } from '../samples/fileLibrary.ts'
import type { ApiEndpoints } from '../service/endpoints.ts'
import { type JsonObject, readListField, readOptionalTextField, readTextField } from '../service/fields.ts'
import { RequestError } from '../service/requestError.ts'
import type { DesktopWorkspace } from '../workspace/desktopWorkspace.ts'

/**
 * Keeps the library's items and folders in one stored value and answers the requests that list,
 * sync and change them. Handlers build new arrays from the current state and record items and
 * folders together, so a change to one must carry the other along. Most item changes go through
 * `updateItems`, while syncing and deleting also touch the disk. Trashing only sets a time on the
 * item; its file stays on the disk until the item is deleted.
 */
export interface FileLibraryItem {
  id: string
  title: string
  mimeType: string
  size: number
  /**
   * Null for an item without a file on the disk: syncing then keeps its size, and deleting removes
   * only the entry.
   */
  path: string | null
  favorite: boolean
  folderId: string | null
  /**
   * Null means that the item isn't in the trash. Restoring sets it back to null.
   */
  trashedAt: string | null
  updatedAt: string
  kind: string
  source: string
}

export interface FileLibraryState {
  items: FileLibraryItem[]
  folders: { id: string; title: string }[]
}

const LIBRARY_FOLDER = `${DEMO_HOME_FOLDER}/Library`

export function fileLibraryEndpoints(
  storage: DesktopStateStorage,
  { disk }: DesktopWorkspace,
  clock: Clock,
): ApiEndpoints {
  const store = storage.openValueStore<FileLibraryState>('library', () =>
    createSampleFileLibrary(disk, clock.now()),
  )
  const timestamp = () => new Date(clock.now()).toISOString()

  /**
   * Changes the items with these ids. An unknown id is an error, because a change without effect must not be reported
   * as a success.
   */
  function updateItems(
    payload: JsonObject,
    changesFor: (item: FileLibraryItem) => Partial<FileLibraryItem>,
    ids = readIds(payload),
  ) {
    const { items, folders } = store.current
    // All ids are checked before anything is recorded, so one unknown id leaves every item
    // unchanged.
    for (const id of ids) {
      if (!items.some(item => item.id === id))
        throw new RequestError(`There is no file ${id}.`, { code: 'NOT_FOUND' })
    }
    const changed = items.map(item => (ids.includes(item.id) ? { ...item, ...changesFor(item) } : item))
    store.record({ folders, items: changed })
    return {}
  }

  function getFolder(id: string) {
    const folder = store.current.folders.find(each => each.id === id)
    if (!folder) throw new RequestError(`There is no folder ${id}.`, { code: 'NOT_FOUND' })
    return folder
  }

  /** Throws if another folder has the same title. */
  function checkFolderTitle(folder: { id: string; title: string }) {
    if (store.current.folders.some(({ id, title }) => title === folder.title && id !== folder.id))
      throw new RequestError(`There is already a folder named “${folder.title}”.`)
  }

  return {
    requests: {
      'library.list': payload => ({
        items: store.current.items.filter(
          ({ trashedAt, source }) =>
            (payload.includeTrashed === true || trashedAt === null) &&
            // `deliveredOnly` leaves out images that an agent generated but didn't deliver to the user. The app shows
            // them with its other media.
            (payload.deliveredOnly !== true || source !== 'agent:generated'),
        ),
        folders: store.current.folders,
      }),
      /** Adds files that were copied into the library's folder, and updates the sizes of changed files. */
      'library.sync'() {
        const { folders } = store.current
        const items = store.current.items.map(item => {
          // An item whose file is missing keeps its last known size. The size is the only sign of
          // a change here, so `updatedAt` stays as it was when the length is equal.
          const size = item.path && disk.isFile(item.path) ? disk.readBytes(item.path).length : item.size
          return size === item.size ? item : { ...item, size, updatedAt: timestamp() }
        })
        // Trashed items count as known too, so a file whose item is in the trash isn't added a
        // second time.
        const knownPaths = new Set(items.map(item => item.path))
        const newItems = disk
          .listFilesRecursively(LIBRARY_FOLDER)
          .flatMap((relativePath): FileLibraryItem[] => {
            // For the relative path `a/b.txt`, the new item gets the id `found-a/b.txt` and the
            // title `b.txt`.
            const file = `${LIBRARY_FOLDER}/${relativePath}`
            if (knownPaths.has(file)) return []
            return [
              {
                id: `found-${relativePath}`,
                title: path.posix.basename(relativePath),
                mimeType: mimeTypeOf(relativePath).split(';', 1)[0] ?? '',
                size: disk.readBytes(file).length,
                path: file,
                favorite: false,
                folderId: null,
                trashedAt: null,
                updatedAt: timestamp(),
                kind: 'file',
                source: 'user:import',
              },
            ]
          })
        store.record({ items: [...items, ...newItems], folders })
        return {}
      },
      'library.favorite': payload => updateItems(payload, () => ({ favorite: payload.favorite === true })),
      'library.move'(payload) {
        // Without a folder id, the items are moved out of their folders.
        const folderId = readOptionalTextField(payload, 'folderId') ?? null
        // Throws if the folder doesn't exist.
        if (folderId) getFolder(folderId)
        return updateItems(payload, () => ({ folderId }))
      },
      'library.rename'(payload) {
        const title = readTitle(payload)
        // Renaming takes a single `id`. Passing it as the third argument keeps the default from
        // reading an `ids` list.
        return updateItems(payload, () => ({ title }), [readTextField(payload, 'id')])
      },
      'library.trash': payload => updateItems(payload, () => ({ trashedAt: timestamp() })),
      'library.restore': payload => updateItems(payload, () => ({ trashedAt: null })),
      'library.delete'(payload) {
        const ids = readIds(payload)
        const { items, folders } = store.current
        for (const id of ids) {
          const item = items.find(each => each.id === id)
          // An unknown id ends here as well, because `item?.trashedAt` is then undefined.
          if (!item?.trashedAt) throw new RequestError('Only files in the trash can be deleted.')
          if (item.path) disk.removeFileOrFolder(item.path)
        }
        store.record({ folders, items: items.filter(({ id }) => !ids.includes(id)) })
        return {}
      },
      'library.createFolder'(payload) {
        const { items, folders } = store.current
        const folder = { id: readTextField(payload, 'id'), title: readTitle(payload) }
        // Repeating a request with the same id returns the stored folder, even if the title
        // differs, and adds no duplicate.
        if (folders.some(({ id }) => id === folder.id)) return folder
        checkFolderTitle(folder)
        store.record({ items, folders: [...folders, folder] })
        return folder
      },
      'library.renameFolder'(payload) {
        const { id } = getFolder(readTextField(payload, 'id'))
        const { items, folders } = store.current
        const title = readTitle(payload)
        // The folder's own id is passed along, so that keeping its present title isn't taken for a
        // clash.
        checkFolderTitle({ id, title })
        store.record({ items, folders: folders.map(each => (each.id === id ? { id, title } : each)) })
        return {}
      },
      'library.deleteFolder'(payload) {
        const { id } = getFolder(readTextField(payload, 'id'))
        const { items, folders } = store.current
        // Items leave the folder in the same record that removes it, so no item is left pointing
        // to a folder that is gone. The files themselves are kept, including trashed ones.
        store.record({
          items: items.map(item => (item.folderId === id ? { ...item, folderId: null } : item)),
          folders: folders.filter(each => each.id !== id),
        })
        return {}
      },
    },
  }
}

/**
 * Ids are compared as strings, so a number such as 7 is turned into "7" first.
 */
const readIds = (payload: JsonObject) => readListField(payload, 'ids').map(String)

/**
 * Used for files and folders alike. Trimming comes first, so a title of spaces counts as empty,
 * and `a/b` is refused because of its slash.
 */
function readTitle(payload: JsonObject): string {
  const title = readTextField(payload, 'title').trim()
  if (!title || /[/\\]/.test(title)) throw new RequestError(`“${title}” isn’t a valid file name.`)
  return title
}
