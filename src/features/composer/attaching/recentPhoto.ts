// A photo that was tapped in the strip of recent ones.
import type { LibraryPhoto } from '@/platform/photoLibrary'
import { randomUuid } from '@/platform/random'
import { mimeFor } from './limits'
import type { Picker } from './pick'
import { fromPhoto } from './pictures'

/** The newest that the strip offers. */
export const RECENT_PHOTO_COUNT = 60

export const recentPhoto =
  ({ id: photoId, uri, width, height, filename }: LibraryPhoto): Picker =>
  async (_, onPicked) => {
    const id = randomUuid()
    const shown = { id, photoId, name: filename, mimeType: 'image/jpeg', size: 0, uri, data: '' }
    onPicked([{ ...shown, pending: true }])
    const photo = { uri, width, height, fileName: filename, mimeType: mimeFor(filename) }
    return [{ ...(await fromPhoto(photo, { id, keepOriginal: false })), photoId }]
  }
