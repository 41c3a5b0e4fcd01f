// The library: what the user attached to messages, and what agents made, with folders, favourites and a trash.
import path from 'node:path'
import type { Clock } from '../clock.ts'
import type { Memory } from '../keep.ts'
import { HOME } from '../machine/disk.ts'
import { mimeTypeOf } from '../machine/mimeTypes.ts'
import { makeLibrary } from '../samples/library.ts'
import type { Area } from '../service/area.ts'
import { type Fields, list, optionalText, text } from '../service/fields.ts'
import { Refusal } from '../service/refusal.ts'
import type { Workspace } from '../workspace/workspace.ts'

export interface LibraryItem {
  id: string
  title: string
  mimeType: string
  size: number
  /**
   * Null for an item without a file on disk: a sync then keeps the recorded size, and deleting it
   * removes just the record.
   */
  path: string | null
  favorite: boolean
  folderId: string | null
  /**
   * Null while the item is in use, otherwise the ISO time at which it was trashed. The list hides
   * trashed items unless asked for them, and deletion requires this to be set.
   */
  trashedAt: string | null
  updatedAt: string
  kind: string
  source: string
}

export interface Library {
  items: LibraryItem[]
  folders: { id: string; title: string }[]
}

const LIBRARY_FOLDER = `${HOME}/Library`

export function libraryArea(memory: Memory, { disk }: Workspace, clock: Clock): Area {
  const kept = memory.value<Library>('library', () => makeLibrary(disk, clock.now()))
  const now = () => new Date(clock.now()).toISOString()

  /** Every id has to be one of the library: a change that reaches nothing is no success. */
  function change(payload: Fields, how: (item: LibraryItem) => Partial<LibraryItem>, ids = idsOf(payload)) {
    // All ids are checked before anything is recorded, so one unknown id leaves the whole
    // selection as it was.
    const { items, folders } = kept.now
    for (const id of ids) {
      if (!items.some(item => item.id === id))
        throw new Refusal(`There is no file ${id}.`, { code: 'NOT_FOUND' })
    }
    // Untouched items keep their object, and an id that is sent twice still changes its item once.
    const changed = items.map(item => (ids.includes(item.id) ? { ...item, ...how(item) } : item))
    kept.record({ folders, items: changed })
    return {}
  }

  // Throws instead of returning undefined, so callers can take the folder's id apart at once and
  // record nothing for an unknown one.
  function knownFolder(id: string) {
    const folder = kept.now.folders.find(each => each.id === id)
    if (!folder) throw new Refusal(`There is no folder ${id}.`, { code: 'NOT_FOUND' })
    return folder
  }

  return {
    requests: {
      'library.list': payload => ({
        items: kept.now.items.filter(
          ({ trashedAt, source }) =>
            (payload.includeTrashed === true || trashedAt === null) &&
            // Pictures that were only made are among the pictures; what somebody put here was delivered.
            (payload.deliveredOnly !== true || source !== 'agent:generated'),
        ),
        folders: kept.now.folders,
      }),
      /** Files that were put into the library's folder by hand, or changed there. */
      'library.sync'() {
        const { folders } = kept.now
        const items = kept.now.items.map(item => {
          // A file that is gone from the disk keeps its last known size, so its item stays in the
          // library unchanged.
          const size = item.path && disk.isFile(item.path) ? disk.bytes(item.path).length : item.size
          // A different byte count is what marks a file as changed. If 120 bytes became 150, the
          // item gets the new size and a new time; at 120 again, the same object is kept.
          return size === item.size ? item : { ...item, size, updatedAt: now() }
        })
        // Trashed items are included, so a file that still lies in the folder while its item is in
        // the trash isn't imported a second time.
        const known = new Set(items.map(item => item.path))
        const found = disk.files(LIBRARY_FOLDER).flatMap((name): LibraryItem[] => {
          const file = `${LIBRARY_FOLDER}/${name}`
          if (known.has(file)) return []
          return [
            {
              id: `found-${name}`,
              title: path.posix.basename(name),
              mimeType: mimeTypeOf(name).split(';', 1)[0] ?? '',
              size: disk.bytes(file).length,
              path: file,
              favorite: false,
              folderId: null,
              trashedAt: null,
              updatedAt: now(),
              kind: 'file',
              source: 'user:import',
            },
          ]
        })
        kept.record({ items: [...items, ...found], folders })
        return {}
      },
      'library.favorite': payload => change(payload, () => ({ favorite: payload.favorite === true })),
      'library.move'(payload) {
        // Without a folder id the value is null, which takes the items out of their folder.
        const folderId = optionalText(payload, 'folderId') ?? null
        if (folderId) knownFolder(folderId)
        return change(payload, () => ({ folderId }))
      },
      'library.rename'(payload) {
        const title = nameOf(payload)
        // Renaming concerns a single item, so its id comes from `id` and replaces the default,
        // which would read the list `ids`.
        return change(payload, () => ({ title }), [text(payload, 'id')])
      },
      'library.trash': payload => change(payload, () => ({ trashedAt: now() })),
      'library.restore': payload => change(payload, () => ({ trashedAt: null })),
      'library.delete'(payload) {
        const ids = idsOf(payload)
        const { items, folders } = kept.now
        for (const id of ids) {
          const item = items.find(each => each.id === id)
          // An unknown id ends here too, because the optional access gives undefined for it.
          if (!item?.trashedAt) throw new Refusal('Only files in the trash can be deleted.')
          if (item.path) disk.remove(item.path)
        }
        kept.record({ folders, items: items.filter(({ id }) => !ids.includes(id)) })
        return {}
      },
      'library.createFolder'(payload) {
        const { items, folders } = kept.now
        const folder = { id: text(payload, 'id'), title: nameOf(payload) }
        // A repeated request with the same id gets the existing folder. This has to precede the
        // title check, where the folder would collide with its own name.
        if (folders.some(({ id }) => id === folder.id)) return folder
        if (folders.some(({ title }) => title === folder.title)) {
          throw new Refusal(`There is already a folder named “${folder.title}”.`)
        }
        kept.record({ items, folders: [...folders, folder] })
        return folder
      },
      'library.renameFolder'(payload) {
        const { id } = knownFolder(text(payload, 'id'))
        const { items, folders } = kept.now
        const title = nameOf(payload)
        kept.record({ items, folders: folders.map(each => (each.id === id ? { id, title } : each)) })
        return {}
      },
      'library.deleteFolder'(payload) {
        const { id } = knownFolder(text(payload, 'id'))
        const { items, folders } = kept.now
        // Items and folders are recorded together, so no recorded state has an item in the deleted
        // folder. The items themselves survive without a folder.
        kept.record({
          items: items.map(item => (item.folderId === id ? { ...item, folderId: null } : item)),
          folders: folders.filter(each => each.id !== id),
        })
        return {}
      },
    },
  }
}

const idsOf = (payload: Fields) => list(payload, 'ids').map(String)

/**
 * Trims before checking, so “ Notes ” becomes “Notes”, while blanks alone or a name such as “a/b”
 * are refused. Files and folders share this rule.
 */
function nameOf(payload: Fields): string {
  const title = text(payload, 'title').trim()
  if (!title || /[/\\]/.test(title)) throw new Refusal(`“${title}” isn’t a valid file name.`)
  return title
}
