// The computer's library: the files that the user attached, and those that agents saved or made.
import { t } from '@/i18n'
import { expectAsSeen, expectNothingNew } from '../adapter/asSeen'
import type { Computer } from '../adapter/computer'
import type { FeatureModule } from '../adapter/featureModule'
import { type AskOptions, done, doneIf } from '../link/ask'
import { MISSING, TarnRpcError } from '../link/failures'
import { flag, id, list, number, optional, or, record, type Shape, text } from '../shapes/shapes'
import { type LibraryFolderRow, type LibraryRecord, type LibraryRow, libraryOf } from '../words/library'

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

type ChangeOfFiles =
  'library.favorite' | 'library.move' | 'library.rename' | 'library.trash' | 'library.restore'

/** `isSo`: what each of the files is like once it was done; null stands for one that is no longer there. */
const changing =
  <Params extends Files | { id: string }>(
    tag: ChangeOfFiles,
    isSo: (file: LibraryRecord | null, params: Params) => boolean,
  ) =>
  (computer: Computer, params: Params) =>
    computer.set(tag, params, done, async () => {
      const { items } = await computer.ask('library.list', { includeTrashed: true }, wholeLibrary)
      const ids = 'ids' in params ? params.ids : [params.id]
      return doneIf(ids.every(each => isSo(items.find(({ id }) => id === each) ?? null, params)))
    })

/** As screens show it. */
async function rowsNow(computer: Computer, options: AskOptions) {
  const { items, folders } = await computer.ask(
    'library.list',
    { includeTrashed: true },
    wholeLibrary,
    options,
  )
  return libraryOf(items, folders)
}

export const libraryModule = {
  methods: {
    /** With what lies in the trash. `deliveredOnly` leaves out what agents did not hand over. */
    'library.list': (computer: Computer, { deliveredOnly }: { deliveredOnly?: boolean }) =>
      listing(computer, deliveredOnly === true),

    /** The computer first looks for files that it doesn't know yet. */
    async 'library.sync'(computer: Computer) {
      await computer.ask('library.sync', {}, done, { timeoutMs: SYNC_LIMIT_MS })
      return listing(computer, false)
    },

    'library.favorite': changing<Files & { favorite: boolean }>(
      'library.favorite',
      (file, { favorite }) => file?.favorite === favorite,
    ),
    /** Out of every folder with null. */
    'library.move': changing<Files & { folderId: string | null }>(
      'library.move',
      (file, { folderId }) => file?.folderId === folderId,
    ),
    'library.rename': changing<{ id: string; title: string }>(
      'library.rename',
      (file, { title }) => file?.title === title.trim(),
    ),
    'library.trash': changing<Files>('library.trash', file => !!file?.trashedAt),
    'library.restore': changing<Files>('library.restore', file => file?.trashedAt === null),
    /** Only from the trash, and only what lay there as it is. */
    'library.delete': (computer: Computer, { seen }: { seen: readonly LibraryRow[] }) => {
      const ids = seen.map(({ id }) => id)
      const left = async (options: AskOptions) =>
        (await rowsNow(computer, options)).items.filter(({ id }) => ids.includes(id))
      return computer.replace(
        'library.delete',
        { ids },
        done,
        async now => doneIf((await left(now)).length === 0),
        async now => {
          const stateOf = ({ trashed, updatedAt }: LibraryRow) => [trashed, updatedAt]
          for (const file of await left(now)) {
            const shown = seen.find(({ id }) => id === file.id)
            expectAsSeen(shown && stateOf(shown), stateOf(file))
          }
        },
      )
    },

    /** The same command id makes the same folder. */
    'library.createFolder': (computer: Computer, { title }: { title: string }, commandId: string) =>
      computer.make('library.createFolder', { id: `lf_${commandId.replaceAll('-', '')}`, title }, done),
    'library.renameFolder': (computer: Computer, folder: { id: string; title: string }) =>
      computer.set('library.renameFolder', folder, done, async now => {
        const there = await folderNow(computer, folder.id, now)
        return doneIf(there?.title === folder.title.trim())
      }),
    /** Its files stay, but nobody knows any more which ones belonged together. */
    'library.deleteFolder': (computer: Computer, { seen }: { seen: LibraryFolderRow }) =>
      computer.replace(
        'library.deleteFolder',
        { id: seen.id },
        done,
        async now => doneIf(!(await folderNow(computer, seen.id, now))),
        async now => expectNothingNew(seen, await folderNow(computer, seen.id, now)),
      ),
  },
} satisfies FeatureModule

const folderNow = async (computer: Computer, folderId: string, options: AskOptions) =>
  (await rowsNow(computer, options)).folders.find(({ id }) => id === folderId)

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
  if (!item) throw new TarnRpcError(t('That file is no longer in the library.'), MISSING)
  if (!item.path) throw new TarnRpcError(t('This file is not on your computer.'), MISSING)
  return { ...item, path: item.path }
}
