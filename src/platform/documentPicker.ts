// The system's file picker.
import * as DocumentPicker from 'expo-document-picker'

export interface PickedFile {
  uri: string
  name: string
  mimeType?: string
  /** Some sources don't report the size. */
  size?: number
}

/** Returns an empty list if the user cancels. */
export async function chooseFiles(): Promise<PickedFile[]> {
  const { assets } = await DocumentPicker.getDocumentAsync({ multiple: true, base64: false })
  return (assets ?? []).map(({ uri, name, mimeType, size }) => ({
    uri,
    name,
    ...(mimeType && { mimeType }),
    ...(size !== undefined && { size }),
  }))
}
