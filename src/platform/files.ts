// Files the app keeps for itself, and reading the ones a picker hands over. Kept files are named, never
// addressed by path: an app update moves the folder they lie in.
import { Directory, File, Paths } from 'expo-file-system'

function keptFile(name: string): File {
  return new File(Paths.document, 'kept', encodeURIComponent(name))
}

export const files = {
  async keep(name: string, text: string): Promise<void> {
    const folder = new Directory(Paths.document, 'kept')
    folder.create({ idempotent: true, intermediates: true })
    const file = keptFile(name)
    file.create({ overwrite: true })
    file.write(text)
  },

  /** Null when no file of that name is kept. */
  async read(name: string): Promise<string | null> {
    const file = keptFile(name)
    return file.exists ? file.text() : null
  },

  async remove(name: string): Promise<void> {
    const file = keptFile(name)
    if (file.exists) file.delete()
  },

  async names(): Promise<string[]> {
    const folder = new Directory(Paths.document, 'kept')
    return folder.exists ? folder.list().map(entry => decodeURIComponent(entry.name)) : []
  },

  /** The size in bytes of what a picker handed over, or null when it can't be told. */
  async sizeOf(uri: string): Promise<number | null> {
    return new File(uri).size ?? null
  },

  readAsBase64: (uri: string): Promise<string> => new File(uri).base64(),
}
