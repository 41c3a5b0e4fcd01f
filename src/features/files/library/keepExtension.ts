// Adds the old extension to a new file name that lacks it, because programs recognize a file's type by its extension.
import { extensionOf } from '@/tarn/files/fileKind'

export function keepExtension(oldName: string, newName: string): string {
  const extension = extensionOf(oldName)
  return extension && extensionOf(newName) !== extension ? `${newName}.${extension}` : newName
}
