// Files that are fetched from the computer to be shown or handed on. They lie in the phone's cache folder, which
// the system may empty.
import { Directory, File, Paths } from 'expo-file-system'
import * as Sharing from 'expo-sharing'
import { randomUuid } from './random'

export interface MediaFileSource {
  uri: string
  headers: Readonly<Record<string, string>>
}

export interface ShareFileOptions {
  name: string
  mimeType: string
  title: string
  /** The user asked for a file of his own. A phone's share sheet saves it, too; that of a laptop doesn't. */
  prefersSaving: boolean
}

/** Another app may still read the ones before. */
const MAX_SHARED_FILES = 12

let cacheFolder: Directory | null = null

/** What an earlier run of the app left there is of no use any more. */
function openCacheFolder(): Directory {
  if (cacheFolder) return cacheFolder
  const folder = new Directory(Paths.cache, 'tarn-media-cache')
  if (folder.exists) folder.delete()
  cacheFolder = folder
  return folder
}

export const mediaFileDownloader = {
  /** Gives the address of a copy that pictures can be drawn from; null when nothing came. */
  async downloadCopy(name: string, { uri, headers }: MediaFileSource): Promise<string | null> {
    const folder = new Directory(openCacheFolder(), name)
    folder.create({ idempotent: true, intermediates: true })
    const file = await File.downloadFileAsync(uri, folder, { headers, idempotent: true })
    return file.size === 0 ? null : file.uri
  },

  deleteCopy(uri: string): void {
    const file = new File(uri)
    try {
      if (cacheFolder && uri.startsWith(cacheFolder.uri)) file.parentDirectory.delete()
    } catch {
      // The system was faster.
    }
  },

  canShare: () => Sharing.isAvailableAsync(),

  /** Resolves when the share sheet closes. */
  async share(source: MediaFileSource, { name, mimeType, title }: ShareFileOptions): Promise<void> {
    const folder = new Directory(Paths.cache, 'share-tmp')
    folder.create({ idempotent: true, intermediates: true })
    const before = folder.list()
    for (const entry of before.slice(0, Math.max(0, before.length - MAX_SHARED_FILES + 1))) entry.delete()
    const own = new Directory(folder, randomUuid())
    own.create()
    const file = new File(own, name)
    const { uri, headers } = source
    if (uri.startsWith('data:')) {
      file.create()
      await file.write(uri.slice(uri.indexOf(',') + 1), { encoding: 'base64' })
    } else await File.downloadFileAsync(uri, file, { headers })
    await Sharing.shareAsync(file.uri, { mimeType, dialogTitle: title })
  },
}
