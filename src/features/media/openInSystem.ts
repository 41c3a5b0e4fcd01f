// Opens a file from the computer in another app on the phone, or lets the user save it.
import { t } from '@/i18n'
import { UserFacingError } from '@/i18n/failures/userFacingError'
import { mediaFileDownloader } from '@/platform/mediaFiles'
import { mimeTypeFor } from '@/tarn/files/fileKind'
import type { MediaFile } from '@/tarn/files/mediaRef'
import type { UriSource } from '@/tarn/media/computerUrls'
import { isShareCancelledError, toSafeFileName } from '@/tarn/media/fileSharing'
import type { RunCommand } from '@/tarn/methods/command'

export type SharedFile = Pick<MediaFile, 'ref' | 'name' | 'mimeType'>

/**
 * Returns true if the user has certainly saved or shared the file. Returns false if the user closed the share sheet
 * without choosing an app, and always on phones, because they don't report this.
 */
export async function openInSystem(
  command: RunCommand,
  file: SharedFile,
  prefersSaving = false,
): Promise<boolean> {
  return shareSource(await command('media.downloadSource', { ref: file.ref }), file, prefersSaving)
}

export async function shareSource(
  source: UriSource,
  { name: title, mimeType }: Pick<SharedFile, 'name' | 'mimeType'>,
  prefersSaving = false,
): Promise<boolean> {
  if (!(await mediaFileDownloader.canShare()))
    throw new UserFacingError(t("This phone can't open files from other apps."))
  const name = toSafeFileName(title, mimeType)
  try {
    return await mediaFileDownloader.share(source, {
      name,
      title,
      mimeType: mimeType || mimeTypeFor(name),
      prefersSaving,
    })
  } catch (failure) {
    if (isShareCancelledError(failure)) return false
    throw failure
  }
}
