// The phone's photo library.
import {
  Asset,
  AssetField,
  getPermissionsAsync,
  MediaType,
  type PermissionResponse,
  Query,
  requestPermissionsAsync,
} from 'expo-media-library'

export interface LibraryPhoto {
  /** Also works as the URI of the photo, which is then loaded in the size in which it is shown. */
  id: string
  filename: string
}

/** A photo in its full size. */
interface OriginalPhoto {
  uri: string
  width: number
  height: number
}

const isAccessAllowed = ({ granted, accessPrivileges }: PermissionResponse) =>
  granted || accessPrivileges === 'limited'

export const photoLibraryApi = {
  /** Asks the user for access if that is still undecided. Access to selected photos is enough. */
  async requestAccess(): Promise<boolean> {
    const permission = await getPermissionsAsync(false, ['photo'])
    if (isAccessAllowed(permission) || !permission.canAskAgain) return isAccessAllowed(permission)
    return isAccessAllowed(await requestPermissionsAsync(false, ['photo']))
  },

  /** Returns the newest photos first. Reads only their metadata, because the photos themselves may be in the cloud. */
  async newest(count: number): Promise<LibraryPhoto[]> {
    const photos = await new Query()
      .eq(AssetField.MEDIA_TYPE, MediaType.IMAGE)
      .orderBy({ key: AssetField.MODIFICATION_TIME, ascending: false })
      .limit(count)
      .exeForMetadata()
    return photos.map(({ id, filename }) => ({ id, filename: filename ?? '' }))
  },

  /** Downloads the photo from the cloud if necessary. */
  original: (id: string): Promise<OriginalPhoto> => new Asset(id).getInfo(),
}
