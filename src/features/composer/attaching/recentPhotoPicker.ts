// Attaches a photo that the user tapped in the strip of recent photos.
import { type LibraryPhoto, photoLibraryApi } from '@/platform/photoLibraryApi'
import { randomUuid } from '@/platform/random'
import { fromPhoto } from './attachmentFromPhoto'
import type { AttachmentPicker } from './attachmentPickers'
import { mimeFor } from './attachmentSizeLimits'

/** How many photos the strip shows. */
export const RECENT_PHOTO_COUNT = 60

export const createRecentPhotoPicker =
  ({ id: photoId, filename }: LibraryPhoto): AttachmentPicker =>
  async (_, onPicked) => {
    // Shared by the placeholder and the finished attachment, so both are known to be the same
    // file.
    const id = randomUuid()
    const placeholder = {
      id,
      photoId,
      name: filename,
      mimeType: 'image/jpeg',
      size: 0,
      uri: photoId,
      data: '',
    }
    // Reported before the first await, so the photo can be shown while its full-size file is still
    // loading; until then its library id serves as the address.
    onPicked([{ ...placeholder, pending: true }])
    const { uri, width, height } = await photoLibraryApi.original(photoId)
    const photo = { uri, width, height, fileName: filename, mimeType: mimeFor(filename) }
    // Added after the spread, so the library id is kept whatever fromPhoto returns.
    return [{ ...(await fromPhoto(photo, { id, keepOriginal: false })), photoId }]
  }
