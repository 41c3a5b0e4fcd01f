// Hands a file of the computer to another app of the phone, or lets the user save it.
import { t } from '@/i18n'
import { OwnFailure } from '@/i18n/failures/ownFailure'
import { mediaFiles } from '@/platform/mediaFiles'
import { mimeTypeFor } from '@/tarn/files/kinds'
import type { MediaFile } from '@/tarn/files/mediaRef'
import type { UriSource } from '@/tarn/media/computerAddresses'
import { isShareCancelledError, sharedName } from '@/tarn/media/sharedFile'
import type { Command } from '@/tarn/methods/vocabulary'

export type SharedFile = Pick<MediaFile, 'ref' | 'name' | 'mimeType'>

/** False when the user closed the share sheet without choosing an app, as far as the phone tells. */
export async function openInSystem(command: Command, file: SharedFile, saves = false): Promise<boolean> {
  return shareSource(await command('media.downloadSource', { ref: file.ref }), file, saves)
}

export async function shareSource(
  source: UriSource,
  { name: title, mimeType }: Pick<SharedFile, 'name' | 'mimeType'>,
  saves = false,
): Promise<boolean> {
  if (!(await mediaFiles.canShare())) throw new OwnFailure(t("This phone can't open files from other apps."))
  const name = sharedName(title, mimeType)
  try {
    await mediaFiles.share(source, { name, title, mimeType: mimeType || mimeTypeFor(name), saves })
    return true
  } catch (failure) {
    if (isShareCancelledError(failure)) return false
    throw failure
  }
}
