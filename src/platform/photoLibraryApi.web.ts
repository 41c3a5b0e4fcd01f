// Web pages can't read the photo library.
import type { photoLibraryApi as phone } from './photoLibraryApi'

export type { LibraryPhoto } from './photoLibraryApi'

export const photoLibraryApi: typeof phone = {
  requestAccess: async () => false,
  newest: async () => [],
  original: async id => ({ uri: id, width: 0, height: 0 }),
}
