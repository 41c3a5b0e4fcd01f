// What a renamed file is called: its extension tells every program what it is, so it stays.
import { extensionOf } from '@/tarn/files/fileKind'

export function keepExtension(oldName: string, newName: string): string {
  const extension = extensionOf(oldName)
  return extension && extensionOf(newName) !== extension ? `${newName}.${extension}` : newName
}
