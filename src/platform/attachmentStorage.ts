// Files that the app stores for itself. They are identified by name, because an update of the app moves their folder.
// Names may only contain letters, digits, dots and hyphens.
import { Directory, File, Paths } from 'expo-file-system'

const folder = () => new Directory(Paths.document, 'kept')

export const attachmentStorage = {
  /** Copies a file from a picker, or the content of a data URL. */
  async save(name: string, uri: string): Promise<void> {
    folder().create({ idempotent: true, intermediates: true })
    const file = new File(folder(), name)
    if (uri.startsWith('data:')) {
      file.create({ overwrite: true })
      await file.write(uri.slice(uri.indexOf(',') + 1), { encoding: 'base64' })
    } else await new File(uri).copy(file, { overwrite: true })
  },

  /** Null if there is no file with this name. */
  async uriOf(name: string): Promise<string | null> {
    const file = new File(folder(), name)
    return file.exists ? file.uri : null
  },

  async remove(name: string): Promise<void> {
    const file = new File(folder(), name)
    if (file.exists) file.delete()
  },

  async names(): Promise<string[]> {
    const directory = folder()
    return directory.exists ? directory.list().map(entry => entry.name) : []
  },

  /** In bytes. Null if the file doesn't exist. */
  async sizeOf(uri: string): Promise<number | null> {
    const file = new File(uri)
    return file.exists ? file.size : null
  },
}
