// In a browser, files are stored in the database and read through object URLs. These are only valid until the page is
// closed, so each page creates new ones.
import { indexedDbStorage } from './indexedDbStorage.web'

const objectUrls = new Map<string, string>()

async function blobAt(uri: string): Promise<Blob> {
  const response = await fetch(uri)
  if (!response.ok) throw new Error('The file can no longer be read.')
  return response.blob()
}

function revokeUrl(name: string): void {
  const url = objectUrls.get(name)
  if (url) URL.revokeObjectURL(url)
  objectUrls.delete(name)
}

export const attachmentStorage = {
  async save(name: string, uri: string): Promise<void> {
    await indexedDbStorage.put('files', name, await blobAt(uri))
    revokeUrl(name)
  },

  async uriOf(name: string): Promise<string | null> {
    const cachedUrl = objectUrls.get(name)
    if (cachedUrl) return cachedUrl
    const blob = await indexedDbStorage.get('files', name)
    if (!(blob instanceof Blob)) return null
    const url = objectUrls.get(name) ?? URL.createObjectURL(blob)
    objectUrls.set(name, url)
    return url
  },

  async remove(name: string): Promise<void> {
    revokeUrl(name)
    await indexedDbStorage.remove('files', name)
  },

  names: async (): Promise<string[]> => (await indexedDbStorage.keys('files')).map(String),

  async sizeOf(uri: string): Promise<number | null> {
    try {
      return (await blobAt(uri)).size
    } catch {
      return null
    }
  },
}
