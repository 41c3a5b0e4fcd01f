// The system's screen for choosing files.
import * as DocumentPicker from 'expo-document-picker'

export interface PickedFile {
  uri: string
  name: string
  mimeType?: string
  /** Not every source tells it. */
  size?: number
}

/** Empty when the user chose nothing. */
export async function chooseFiles(): Promise<PickedFile[]> {
  const { assets } = await DocumentPicker.getDocumentAsync({ multiple: true, base64: false })
  return (assets ?? []).map(({ uri, name, mimeType, size }) => ({
    uri,
    name,
    ...(mimeType && { mimeType }),
    ...(size !== undefined && { size }),
  }))
}
