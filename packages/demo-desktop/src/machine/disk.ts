// The computer's home folder as phones see it, "/home/demo", kept inside the desktop's own folder. No path
// that a phone or an agent names leads out of it.
import { mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { Refusal } from '../service/refusal.ts'

export const HOME = '/home/demo'

/** What every system can hold, with room for where the home folder lies. */
const LONGEST_PATH = 2000
const isTooLong = (name: string) => Buffer.byteLength(name) > 255

export interface DiskEntry {
  name: string
  kind: 'file' | 'directory'
}

export class Disk {
  /** Where the home folder really lies. */
  readonly root: string

  constructor(folder: string) {
    this.root = path.join(path.resolve(folder), 'home')
    mkdirSync(this.root, { recursive: true })
  }

  real(shown: string): string {
    const clean = path.posix.normalize(shown.trim())
    if (clean.includes('\0') || clean.length > LONGEST_PATH || clean.split('/').some(isTooLong))
      throw new Refusal('No file has such a name.', { code: 'NOT_FOUND', status: 404 })
    if (clean !== HOME && !clean.startsWith(`${HOME}/`)) {
      throw new Refusal(`${shown} is not a folder of this computer.`, { code: 'NOT_FOUND' })
    }
    return path.join(this.root, clean.slice(HOME.length))
  }

  shown(real: string): string {
    return path.posix.join(HOME, path.relative(this.root, real).split(path.sep).join('/'))
  }

  isFile(shown: string): boolean {
    return statSync(this.real(shown), { throwIfNoEntry: false })?.isFile() ?? false
  }

  isFolder(shown: string): boolean {
    return statSync(this.real(shown), { throwIfNoEntry: false })?.isDirectory() ?? false
  }

  bytes(shown: string): Buffer {
    if (!this.isFile(shown))
      throw new Refusal(`There is no file ${shown}.`, { code: 'NOT_FOUND', status: 404 })
    return readFileSync(this.real(shown))
  }

  text(shown: string): string {
    return this.bytes(shown).toString('utf8')
  }

  write(shown: string, content: string | Uint8Array): void {
    const real = this.real(shown)
    mkdirSync(path.dirname(real), { recursive: true })
    writeFileSync(real, content)
  }

  makeFolder(shown: string): void {
    mkdirSync(this.real(shown), { recursive: true })
  }

  remove(shown: string): void {
    rmSync(this.real(shown), { recursive: true, force: true })
  }

  list(shown: string): DiskEntry[] {
    if (!this.isFolder(shown)) throw new Refusal(`There is no folder ${shown}.`, { code: 'NOT_FOUND' })
    return readdirSync(this.real(shown), { withFileTypes: true })
      .filter(entry => entry.name !== '.git')
      .map(entry => ({ name: entry.name, kind: entry.isDirectory() ? 'directory' : 'file' }) as const)
      .sort((one, other) => one.kind.localeCompare(other.kind) || one.name.localeCompare(other.name))
  }

  /** Every file below a folder, as paths relative to it. */
  files(shown: string): string[] {
    return this.list(shown).flatMap(({ name, kind }) =>
      kind === 'file' ? [name] : this.files(`${shown}/${name}`).map(each => `${name}/${each}`),
    )
  }
}
