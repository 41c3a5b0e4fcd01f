// Files that are downloaded from the computer to be shown or shared. They are in the phone's cache folder, which the
// system may clear.
import { Directory, File, Paths } from 'expo-file-system'
import * as Sharing from 'expo-sharing'
import { Platform } from 'react-native'
import { randomUuid } from './random'

export interface MediaUriWithHeaders {
  uri: string
  headers: Readonly<Record<string, string>>
}

export interface ShareFileOptions {
  name: string
  mimeType: string
  title: string
  /**
   * True if the user wants to save the file. Phones have an option for this in their share sheet, but laptops don't.
   */
  prefersSaving: boolean
}

/** Shared files aren't deleted immediately, because other apps may still be reading them. */
const MAX_SHARED_FILES = 12

const mediaCacheFolder = () => new Directory(Paths.cache, 'tarn-media-cache')
const sharedFilesFolder = () => new Directory(Paths.cache, 'share-tmp')

let cacheFolder: Directory | null = null

/** The first call deletes the files that are left from an earlier run of the app. */
function openCacheFolder(): Directory {
  if (cacheFolder) return cacheFolder
  const folder = mediaCacheFolder()
  if (folder.exists) folder.delete()
  cacheFolder = folder
  return folder
}

export const mediaFileDownloader = {
  /**
   * Returns the URI of a copy that can be displayed. Null if the file is empty. Browsers return the previous copy if the
   * file is unchanged, because a video would start again with a new one. Phones don't play videos from a copy.
   */
  async downloadCopy(
    name: string,
    { uri, headers }: MediaUriWithHeaders,
    _previousUri?: string,
  ): Promise<string | null> {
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
      // Ignore the failure. The system has already deleted the file.
    }
  },

  /** Deletes all copies and shared files, including those of earlier runs of the app. */
  deleteAllFiles(): void {
    for (const folder of [mediaCacheFolder(), sharedFilesFolder()]) {
      try {
        if (folder.exists) folder.delete()
      } catch {
        // Continue with the other folder.
      }
    }
  },

  canShare: () => Sharing.isAvailableAsync(),

  /**
   * Resolves when the share sheet closes. Returns true if the user has certainly saved or shared the file. Phones don't
   * report what the user did in the share sheet, so they always return false.
   */
  async share(source: MediaUriWithHeaders, { name, mimeType, title }: ShareFileOptions): Promise<boolean> {
    const folder = sharedFilesFolder()
    folder.create({ idempotent: true, intermediates: true })
    const earlierFiles = folder
      .list()
      .map(entry => ({ entry, time: entry.info().modificationTime ?? 0 }))
      .sort((a, b) => b.time - a.time)
    for (const { entry } of earlierFiles.slice(MAX_SHARED_FILES - 1)) entry.delete()
    const subfolder = new Directory(folder, randomUuid())
    subfolder.create()
    const file = new File(subfolder, name)
    const { uri, headers } = source
    if (uri.startsWith('data:')) {
      file.create()
      await file.write(uri.slice(uri.indexOf(',') + 1), { encoding: 'base64' })
    } else await File.downloadFileAsync(uri, file, { headers })
    // With a type, iPhones would append a second extension: "photo.jpg.jpeg".
    await Sharing.shareAsync(file.uri, { dialogTitle: title, ...(Platform.OS === 'android' && { mimeType }) })
    return false
  },
}
