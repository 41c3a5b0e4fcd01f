// The system's own screens for choosing and taking photos. A browser shows its file picker for both.
import * as ImagePicker from 'expo-image-picker'

export interface PickedPhoto {
  uri: string
  /** 0 when unknown, as the height. */
  width: number
  height: number
  mimeType?: string
  fileName?: string
  fileSize?: number
}

const PICKER_OPTIONS: ImagePicker.ImagePickerOptions = { mediaTypes: ['images'], quality: 1 }

/** Empty when the user chose nothing. */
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
  /** What was chosen while the system had ended the app; null when there is nothing. Android only. */
  async recoverPending(): Promise<PickedPhoto[] | null> {
    const result = await ImagePicker.getPendingResultAsync()
    return result && 'assets' in result ? toPickedPhotos(result) : null
  },
  getCameraPermission: () => ImagePicker.getCameraPermissionsAsync(),
  requestCameraPermission: () => ImagePicker.requestCameraPermissionsAsync(),
}
