// Kept files that are still being shown outlive the message that they were sent with.
import type { Stop } from '../clock'
import type { KeptFiles } from './keptFiles'

export class LastingFiles implements KeptFiles {
  private readonly shown = new Map<string, number>()
  private readonly doomed = new Set<string>()
  private readonly files: KeptFiles

  constructor(files: KeptFiles) {
    this.files = files
  }

  /** Puts off every removal of the file until the stop is called. */
  show(name: string): Stop {
    this.shown.set(name, (this.shown.get(name) ?? 0) + 1)
    return () => {
      const left = (this.shown.get(name) ?? 1) - 1
      if (left > 0) this.shown.set(name, left)
      else this.shown.delete(name)
      // What can't be deleted now goes with the next sweep.
      if (left === 0 && this.doomed.delete(name)) this.files.remove(name).catch(() => {})
    }
  }

  async remove(name: string): Promise<void> {
    if (this.shown.has(name)) this.doomed.add(name)
    else await this.files.remove(name)
  }

  keep(name: string, uri: string): Promise<void> {
    this.doomed.delete(name)
    return this.files.keep(name, uri)
  }

  uriOf = (name: string): Promise<string | null> => this.files.uriOf(name)
  names = (): Promise<string[]> => this.files.names()
}
