// What a renamed file is called: its extension tells every program what it is, so it stays.
import { extensionOf } from '@/tarn/files/kinds'

export function renamedFile(name: string, typed: string): string {
  const extension = extensionOf(name)
  return extension && extensionOf(typed) !== extension ? `${typed}.${extension}` : typed
}
