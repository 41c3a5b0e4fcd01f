// A photo that was tapped in the strip of recent ones.
import { type LibraryPhoto, photoLibrary } from '@/platform/photoLibrary'
import { randomUuid } from '@/platform/random'
import { mimeFor } from './limits'
import type { Picker } from './pick'
import { fromPhoto } from './pictures'

/** The newest that the strip offers. */
export const RECENT_PHOTO_COUNT = 60

export const recentPhoto =
  ({ id: photoId, filename }: LibraryPhoto): Picker =>
  async (_, onPicked) => {
    const id = randomUuid()
    const shown = { id, photoId, name: filename, mimeType: 'image/jpeg', size: 0, uri: photoId, data: '' }
    onPicked([{ ...shown, pending: true }])
    const { uri, width, height } = await photoLibrary.original(photoId)
    const photo = { uri, width, height, fileName: filename, mimeType: mimeFor(filename) }
    return [{ ...(await fromPhoto(photo, { id, keepOriginal: false })), photoId }]
  }
