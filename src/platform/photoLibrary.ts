// The phone's photo library.
import {
  AssetField,
  getPermissionsAsync,
  MediaType,
  type PermissionResponse,
  Query,
  requestPermissionsAsync,
} from 'expo-media-library'

export interface LibraryPhoto {
  id: string
  uri: string
  width: number
  height: number
  filename: string
}

const allows = ({ granted, accessPrivileges }: PermissionResponse) =>
  granted || accessPrivileges === 'limited'

export const photoLibrary = {
  /** Asks the user once, if he was never asked. A chosen selection of photos is enough. */
  async mayRead(): Promise<boolean> {
    const held = await getPermissionsAsync(false, ['photo'])
    if (allows(held) || !held.canAskAgain) return allows(held)
    return allows(await requestPermissionsAsync(false, ['photo']))
  },

  /** The newest first. Those that can't be read are left out. */
  async newest(count: number): Promise<LibraryPhoto[]> {
    const assets = await new Query()
      .eq(AssetField.MEDIA_TYPE, MediaType.IMAGE)
      .orderBy({ key: AssetField.MODIFICATION_TIME, ascending: false })
      .limit(count)
      .exe()
    const details = await Promise.all(assets.map(asset => asset.getInfo().catch(() => null)))
    return details.flatMap(info => {
      if (!info) return []
      const { id, uri, width, height, filename } = info
      return { id, uri, width, height, filename }
    })
  },
}
