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

const WHOLE_PHOTOS: ImagePicker.ImagePickerOptions = { mediaTypes: ['images'], quality: 1 }

/** Empty when the user chose nothing. */
function picked({ assets }: ImagePicker.ImagePickerResult): PickedPhoto[] {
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
    picked(
      await ImagePicker.launchImageLibraryAsync({
        ...WHOLE_PHOTOS,
        allowsMultipleSelection: limit > 1,
        selectionLimit: limit,
        orderedSelection: true,
      }),
    ),
  take: async (): Promise<PickedPhoto[]> => picked(await ImagePicker.launchCameraAsync(WHOLE_PHOTOS)),
  /** What was chosen while the system had ended the app; null when there is nothing. Android only. */
  async missed(): Promise<PickedPhoto[] | null> {
    const result = await ImagePicker.getPendingResultAsync()
    return result && 'assets' in result ? picked(result) : null
  },
  cameraPermission: () => ImagePicker.getCameraPermissionsAsync(),
  askForCamera: () => ImagePicker.requestCameraPermissionsAsync(),
}
