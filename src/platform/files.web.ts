// The browser's twin: kept files lie in its database. They are read through object addresses, which end with the
// page, so that every run makes new ones.
import { database } from './database.web'

const addresses = new Map<string, string>()

async function blobAt(uri: string): Promise<Blob> {
  const response = await fetch(uri)
  if (!response.ok) throw new Error('The file can no longer be read.')
  return response.blob()
}

function forget(name: string): void {
  const address = addresses.get(name)
  if (address) URL.revokeObjectURL(address)
  addresses.delete(name)
}

export const files = {
  async keep(name: string, uri: string): Promise<void> {
    await database.put('files', name, await blobAt(uri))
    forget(name)
  },

  async uriOf(name: string): Promise<string | null> {
    const known = addresses.get(name)
    if (known) return known
    const blob = await database.get('files', name)
    if (!(blob instanceof Blob)) return null
    const address = addresses.get(name) ?? URL.createObjectURL(blob)
    addresses.set(name, address)
    return address
  },

  async remove(name: string): Promise<void> {
    forget(name)
    await database.remove('files', name)
  },

  names: async (): Promise<string[]> => (await database.keys('files')).map(String),

  async sizeOf(uri: string): Promise<number | null> {
    try {
      return (await blobAt(uri)).size
    } catch {
      return null
    }
  },
}
