// Files the app keeps for itself. They are named, never addressed by path: an app update moves the folder they
// lie in. A name holds letters, digits, points and hyphens only.
import { Directory, File, Paths } from 'expo-file-system'

const folder = () => new Directory(Paths.document, 'kept')

export const appFileStorage = {
  /** Copies what a picker handed over, or what a data URL holds. */
  async save(name: string, uri: string): Promise<void> {
    folder().create({ idempotent: true, intermediates: true })
    const file = new File(folder(), name)
    if (uri.startsWith('data:')) {
      file.create({ overwrite: true })
      await file.write(uri.slice(uri.indexOf(',') + 1), { encoding: 'base64' })
    } else await new File(uri).copy(file, { overwrite: true })
  },

  /** Null when no file of that name is kept. */
  async uriOf(name: string): Promise<string | null> {
    const file = new File(folder(), name)
    return file.exists ? file.uri : null
  },

  async remove(name: string): Promise<void> {
    const file = new File(folder(), name)
    if (file.exists) file.delete()
  },

  async names(): Promise<string[]> {
    const found = folder()
    return found.exists ? found.list().map(entry => entry.name) : []
  },

  /** In bytes, or null when there is no such file. */
  async sizeOf(uri: string): Promise<number | null> {
    const file = new File(uri)
    return file.exists ? file.size : null
  },
}
