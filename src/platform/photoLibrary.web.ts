// Web pages can't read the photo library.
import type { photoLibrary as phone } from './photoLibrary'

export type { LibraryPhoto } from './photoLibrary'

export const photoLibrary: typeof phone = {
  requestAccess: async () => false,
  newest: async () => [],
  original: async uri => ({ uri, width: 0, height: 0 }),
}
