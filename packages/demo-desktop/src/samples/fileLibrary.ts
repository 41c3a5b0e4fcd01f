// The sample files in the library of a new desktop.
import type { FileLibraryItem, FileLibraryState } from '../areas/fileLibrary.ts'
import { DEMO_HOME_FOLDER, type DemoDisk } from '../machine/demoDisk.ts'
import { mimeTypeOf } from '../machine/mimeTypes.ts'
import { readSampleDocument } from './documents.ts'
import { createSunsetPng } from './sunsetPng.ts'

const DAY = 86_400_000

/**
 * The days count back from now; 0.1 is 2.4 hours. Content is a function, so documents are read
 * when a library is created, not on import. Keep the picture first, because a later item copies
 * it.
 */
const files: [
  name: string,
  days: number,
  content: () => string | Uint8Array,
  more?: Partial<FileLibraryItem>,
][] = [
  [
    'Harbour at sunset.png',
    0.1,
    createSunsetPng,
    { kind: 'image', source: 'agent:generated', favorite: true },
  ],
  ['Harbour rules.pdf', 1, () => readSampleDocument('harbour-rules.pdf'), { folderId: 'folder-harbour' }],
  ['Lamp hours.xlsx', 3, () => readSampleDocument('lamp-hours.xlsx'), { source: 'agent:saved' }],
  ['Night log.md', 4, () => '# Night log\n\n- 22:10 lamp steady\n- 23:40 fog, horn on\n'],
  [
    'Ships 2025.csv',
    9,
    () => 'ship,seen\nMaria,2025-03-02\nNordstern,2025-03-04\n',
    { folderId: 'folder-harbour' },
  ],
  ['Old plan.txt', 40, () => 'Paint the tower green.\n', { trashedAt: '2026-01-02T08:00:00.000Z' }],
]

/**
 * Fills the given disk as well as returning the state, so that each path in the list has its file.
 */
export function createSampleFileLibrary(disk: DemoDisk, now: number): FileLibraryState {
  const items = files.map(([title, days, content, more], index): FileLibraryItem => {
    const path = `${DEMO_HOME_FOLDER}/Library/${title}`
    // Strings become UTF-8 here, so the size counts bytes, not characters.
    const bytes = Buffer.from(content())
    disk.write(path, bytes)
    // The extra fields come last to override the defaults, as kind does for the picture. Ids
    // follow the order of the list.
    return {
      id: `library-${index + 1}`,
      title,
      mimeType: mimeTypeOf(title).split(';', 1)[0] ?? '',
      size: bytes.length,
      path,
      favorite: false,
      folderId: null,
      trashedAt: null,
      updatedAt: new Date(now - days * DAY).toISOString(),
      kind: 'file',
      source: 'user:import',
      ...more,
    }
  })
  // Takes type and size from the picture, but has no path and writes nothing to the disk.
  const itemElsewhere: FileLibraryItem = {
    ...(items[0] as FileLibraryItem),
    id: 'library-elsewhere',
    title: 'Lens drawing.png',
    path: null,
    favorite: false,
    updatedAt: new Date(now - 20 * DAY).toISOString(),
  }
  return { items: [...items, itemElsewhere], folders: [{ id: 'folder-harbour', title: 'Harbour' }] }
}
