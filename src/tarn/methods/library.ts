// The computer's library: the files that the user attached, and those that agents saved or made.
import { t } from '@/i18n'
import type { Computer } from '../adapter/computer'
import type { FeatureModule } from '../adapter/featureModule'
import { TarnRpcError } from '../link/failures'
import { flag, id, list, number, optional, or, record, type Shape, text } from '../shapes/shapes'
import { type LibraryRecord, libraryOf } from '../words/library'

const missing = or<string | null>(text, null)
const libraryRecord: Shape<LibraryRecord> = record({
  id,
  title: or(text, ''),
  mimeType: optional(text),
  size: or(number, 0),
  path: or<string | null>(id, null),
  mediaJobId: optional(text),
  mediaImageIndex: optional(number),
  favorite: or(flag, false),
  folderId: missing,
  trashedAt: missing,
  updatedAt: or(text, ''),
  kind: or(text, ''),
  source: or(text, ''),
})
const wholeLibrary = record({
  items: or(list(libraryRecord), []),
  folders: or(list(record({ id, title: or(text, '') })), []),
})

const SYNC_LIMIT_MS = 120_000

interface Files {
  ids: readonly string[]
}

const tellOf =
  <Params extends object>(tag: string) =>
  (computer: Computer, params: Params) =>
    computer.tell(tag, params)

export const libraryModule = {
  methods: {
    /** With what lies in the trash. `deliveredOnly` leaves out what agents did not hand over. */
    'library.list': (computer: Computer, { deliveredOnly }: { deliveredOnly?: boolean }) =>
      listing(computer, deliveredOnly === true),

    /** The computer first looks for files that it doesn't know yet. */
    async 'library.sync'(computer: Computer) {
      await computer.tell('library.sync', {}, { timeoutMs: SYNC_LIMIT_MS })
      return listing(computer, false)
    },

    'library.favorite': tellOf<Files & { favorite: boolean }>('library.favorite'),
    /** Out of every folder with null. */
    'library.move': tellOf<Files & { folderId: string | null }>('library.move'),
    'library.rename': tellOf<{ id: string; title: string }>('library.rename'),
    'library.trash': tellOf<Files>('library.trash'),
    'library.restore': tellOf<Files>('library.restore'),
    'library.delete': (computer: Computer, { ids }: Files) => {
      const found = async () => {
        const { items } = await computer.ask('library.list', { includeTrashed: true }, wholeLibrary)
        return items.some(item => ids.includes(item.id)) ? null : {}
      }
      return computer.tell('library.delete', { ids }, { found })
    },

    /** The same command id makes the same folder. */
    'library.createFolder': (computer: Computer, { title }: { title: string }, commandId: string) =>
      computer.tell('library.createFolder', { id: `lf_${commandId.replaceAll('-', '')}`, title }),
    'library.renameFolder': tellOf<{ id: string; title: string }>('library.renameFolder'),
    'library.deleteFolder': (computer: Computer, { id: folderId }: { id: string }) => {
      const found = async () => {
        const { folders } = await computer.ask('library.list', {}, wholeLibrary)
        return folders.some(folder => folder.id === folderId) ? null : {}
      }
      return computer.tell('library.deleteFolder', { id: folderId }, { found })
    },
  },
} satisfies FeatureModule

interface Known {
  records: ReadonlyMap<string, LibraryRecord>
  /** While the library is read: who needs a file meanwhile waits for it instead of asking again. */
  coming: Promise<unknown> | null
}

const knownOf = new WeakMap<Computer, Known>()

async function listing(computer: Computer, deliveredOnly: boolean) {
  const question = { includeTrashed: true, ...(deliveredOnly && { deliveredOnly }) }
  const known = knownOf.get(computer) ?? { records: new Map(), coming: null }
  knownOf.set(computer, known)
  const answer = computer.ask('library.list', question, wholeLibrary)
  known.coming = answer
  try {
    const { items, folders } = await answer
    const records = new Map(items.map(item => [item.id, item]))
    // A part of the library doesn't make the rest of it unknown.
    known.records = deliveredOnly ? new Map([...known.records, ...records]) : records
    return libraryOf(items, folders)
  } finally {
    if (known.coming === answer) known.coming = null
  }
}

/** From what the phone has seen of the library, so that a page of thumbnails doesn't ask for it once for each. */
export async function libraryItem(
  computer: Computer,
  libraryId: string,
): Promise<LibraryRecord & { path: string }> {
  const find = () => knownOf.get(computer)?.records.get(libraryId)
  const known = find()
  if (!known) await (knownOf.get(computer)?.coming ?? listing(computer, false))
  const item = known ?? find()
  if (!item) throw new TarnRpcError(t('That file is no longer in the library.'))
  if (!item.path) throw new TarnRpcError(t('This file is not on your computer.'))
  return { ...item, path: item.path }
}
