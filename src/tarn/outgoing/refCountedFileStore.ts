// A file store that doesn't delete files while they are displayed, even if their message has arrived.
import type { Stop } from '../clock'
import type { FileStore } from './fileStore'

export class RefCountedFileStore implements FileStore {
  private readonly useCounts = new Map<string, number>()
  private readonly pendingRemovals = new Set<string>()
  private readonly files: FileStore

  constructor(files: FileStore) {
    this.files = files
  }

  /** Delays the deletion of the file until the returned function is called. */
  retainFile(fileName: string): Stop {
    this.useCounts.set(fileName, (this.useCounts.get(fileName) ?? 0) + 1)
    return () => {
      const useCount = (this.useCounts.get(fileName) ?? 1) - 1
      if (useCount > 0) this.useCounts.set(fileName, useCount)
      else this.useCounts.delete(fileName)
      // If the file can't be deleted now, the next cleanup deletes it.
      if (useCount === 0 && this.pendingRemovals.delete(fileName)) this.files.remove(fileName).catch(() => {})
    }
  }

  async remove(fileName: string): Promise<void> {
    if (this.useCounts.has(fileName)) this.pendingRemovals.add(fileName)
    else await this.files.remove(fileName)
  }

  save(fileName: string, uri: string): Promise<void> {
    this.pendingRemovals.delete(fileName)
    return this.files.save(fileName, uri)
  }

  uriOf = (fileName: string): Promise<string | null> => this.files.uriOf(fileName)
  names = (): Promise<string[]> => this.files.names()
  sizeOf = (uri: string): Promise<number | null> => this.files.sizeOf(uri)
}
