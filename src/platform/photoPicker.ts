// The system's photo picker and camera. Browsers show a file picker for both.
import * as ImagePicker from 'expo-image-picker'

export interface PickedPhoto {
  uri: string
  /** `width` and `height` are 0 if unknown. */
  width: number
  height: number
  mimeType?: string
  fileName?: string
  fileSize?: number
}

const PICKER_OPTIONS: ImagePicker.ImagePickerOptions = { mediaTypes: ['images'], quality: 1 }

/** Returns an empty list if the user has cancelled. */
function toPickedPhotos({ assets }: ImagePicker.ImagePickerResult): PickedPhoto[] {
  return (assets ?? []).map(({ uri, width, height, mimeType, fileName, fileSize }) => ({
    uri,
    width,
    height,
    ...(mimeType && { mimeType }),
    ...(fileName && { fileName }),
    ...(fileSize !== undefined && { fileSize }),
  }))
}

export const photoPicker = {
  choose: async (limit: number): Promise<PickedPhoto[]> =>
    toPickedPhotos(
      await ImagePicker.launchImageLibraryAsync({
        ...PICKER_OPTIONS,
        allowsMultipleSelection: limit > 1,
        selectionLimit: limit,
        orderedSelection: true,
      }),
    ),
  take: async (): Promise<PickedPhoto[]> =>
    toPickedPhotos(await ImagePicker.launchCameraAsync(PICKER_OPTIONS)),
  /**
   * Android may close the app while the picker is open. Returns the photos that the user chose in this case, otherwise
   * null.
   */
  async recoverPending(): Promise<PickedPhoto[] | null> {
    const result = await ImagePicker.getPendingResultAsync()
    return result && 'assets' in result ? toPickedPhotos(result) : null
  },
  getCameraPermission: () => ImagePicker.getCameraPermissionsAsync(),
  requestCameraPermission: () => ImagePicker.requestCameraPermissionsAsync(),
}
