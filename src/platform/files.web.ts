// The browser's twin: kept files lie in its database, picked ones are read through their object address.
import { database } from './database.web'

async function blobOf(uri: string): Promise<Blob> {
  const response = await fetch(uri)
  if (!response.ok) throw new Error('The file can no longer be read.')
  return response.blob()
}

export const files = {
  async keep(name: string, text: string): Promise<void> {
    await database.put('files', name, text)
  },

  async read(name: string): Promise<string | null> {
    const text = await database.get('files', name)
    return typeof text === 'string' ? text : null
  },

  async remove(name: string): Promise<void> {
    await database.remove('files', name)
  },

  names: async (): Promise<string[]> => (await database.keys('files')).map(String),

  sizeOf: async (uri: string): Promise<number | null> => (await blobOf(uri)).size,

  async readAsBase64(uri: string): Promise<string> {
    const blob = await blobOf(uri)
    return new Promise((resolve, reject) => {
      const reader = new FileReader()
      reader.onload = () => resolve(String(reader.result).replace(/^[^,]*,/, ''))
      reader.onerror = () => reject(reader.error)
      reader.readAsDataURL(blob)
    })
  },
}
