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
  /** Also the address of a picture as small as it is drawn. */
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

export const photoLibrary = {
  /** Asks the user once, if he was never asked. A chosen selection of photos is enough. */
  async requestAccess(): Promise<boolean> {
    const permission = await getPermissionsAsync(false, ['photo'])
    if (isAccessAllowed(permission) || !permission.canAskAgain) return isAccessAllowed(permission)
    return isAccessAllowed(await requestPermissionsAsync(false, ['photo']))
  },

  /** The newest first. Nothing of a photo itself is read: it may lie in the cloud. */
  async newest(count: number): Promise<LibraryPhoto[]> {
    const photos = await new Query()
      .eq(AssetField.MEDIA_TYPE, MediaType.IMAGE)
      .orderBy({ key: AssetField.MODIFICATION_TIME, ascending: false })
      .limit(count)
      .exeForMetadata()
    return photos.map(({ id, filename }) => ({ id, filename: filename ?? '' }))
  },

  /** Fetches it from the cloud if need be. */
  original: (id: string): Promise<OriginalPhoto> => new Asset(id).getInfo(),
}
