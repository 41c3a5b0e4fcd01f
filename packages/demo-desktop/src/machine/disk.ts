// The computer's home folder as phones see it, "/home/demo", kept inside the desktop's own folder. No path
// that a phone or an agent names leads out of it, and no link that lies in there.
import {
  type Dirent,
  lstatSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  realpathSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import path from 'node:path'
import { Refusal } from '../service/refusal.ts'

export const HOME = '/home/demo'

/** What every system can hold, with room for where the home folder lies. */
const LONGEST_PATH = 2000
const isTooLong = (name: string) => Buffer.byteLength(name) > 255

interface DiskEntry {
  name: string
  kind: 'file' | 'directory'
}

export class Disk {
  /** Where the home folder really lies. */
  readonly root: string

  constructor(folder: string) {
    const root = path.join(path.resolve(folder), 'home')
    mkdirSync(root, { recursive: true })
    this.root = realpathSync(root)
  }

  real(shown: string): string {
    const real = this.placeOf(shown)
    if (!this.isInside(real))
      throw new Refusal(`There is no file ${shown}.`, { code: 'NOT_FOUND', status: 404 })
    return real
  }

  private placeOf(shown: string): string {
    const clean = path.posix.normalize(shown.trim())
    if (clean.includes('\0') || clean.length > LONGEST_PATH || clean.split('/').some(isTooLong))
      throw new Refusal('This isn’t a valid path.', { code: 'NOT_FOUND', status: 404 })
    if (clean !== HOME && !clean.startsWith(`${HOME}/`)) {
      throw new Refusal(`${shown} isn’t a folder on this computer.`, { code: 'NOT_FOUND' })
    }
    return path.join(this.root, clean.slice(HOME.length))
  }

  /** With every link followed. What isn't there yet will lie in its folder. */
  private isInside(real: string): boolean {
    if (real === this.root) return true
    if (!lstatSync(real, { throwIfNoEntry: false })) return this.isInside(path.dirname(real))
    try {
      return `${realpathSync(real)}${path.sep}`.startsWith(`${this.root}${path.sep}`)
    } catch {
      // A link to nowhere: written to, it would make a file there.
      return false
    }
  }

  /** Where a link leads, as it says itself; null for everything else. */
  linkAt(shown: string): string | null {
    const place = this.placeOf(shown)
    return lstatSync(place, { throwIfNoEntry: false })?.isSymbolicLink() ? readlinkSync(place) : null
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
    const folder = this.real(shown)
    // A linked folder may hold the one in which it lies.
    const isListed = (entry: Dirent) =>
      !entry.isSymbolicLink() ||
      (this.isInside(path.join(folder, entry.name)) && this.isFile(`${shown}/${entry.name}`))
    return readdirSync(folder, { withFileTypes: true })
      .filter(entry => entry.name !== '.git' && isListed(entry))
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
