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
import { RequestError } from '../service/requestError.ts'

export const DEMO_HOME_FOLDER = '/home/demo'

/** What every system can hold, with room for where the home folder lies. */
const MAX_PATH_LENGTH = 2000
const isNameTooLong = (name: string) => Buffer.byteLength(name) > 255

interface DiskEntry {
  name: string
  kind: 'file' | 'directory'
}

export class DemoDisk {
  /** Where the home folder really lies. */
  readonly root: string

  constructor(folder: string) {
    const root = path.join(path.resolve(folder), 'home')
    mkdirSync(root, { recursive: true })
    this.root = realpathSync(root)
  }

  toRealPath(demoPath: string): string {
    const realPath = this.resolvePathInHome(demoPath)
    if (!this.isInsideHome(realPath))
      throw new RequestError(`There is no file ${demoPath}.`, { code: 'NOT_FOUND', status: 404 })
    return realPath
  }

  private resolvePathInHome(demoPath: string): string {
    const clean = path.posix.normalize(demoPath.trim())
    if (clean.includes('\0') || clean.length > MAX_PATH_LENGTH || clean.split('/').some(isNameTooLong))
      throw new RequestError('This isn’t a valid path.', { code: 'NOT_FOUND', status: 404 })
    if (clean !== DEMO_HOME_FOLDER && !clean.startsWith(`${DEMO_HOME_FOLDER}/`)) {
      throw new RequestError(`${demoPath} isn’t a folder on this computer.`, { code: 'NOT_FOUND' })
    }
    return path.join(this.root, clean.slice(DEMO_HOME_FOLDER.length))
  }

  /** With every link followed. What isn't there yet will lie in its folder. */
  private isInsideHome(realPath: string): boolean {
    if (realPath === this.root) return true
    if (!lstatSync(realPath, { throwIfNoEntry: false })) return this.isInsideHome(path.dirname(realPath))
    try {
      return `${realpathSync(realPath)}${path.sep}`.startsWith(`${this.root}${path.sep}`)
    } catch {
      // A link to nowhere: written to, it would make a file there.
      return false
    }
  }

  /** Where a link leads, as it says itself; null for everything else. */
  readSymbolicLink(demoPath: string): string | null {
    const realPath = this.resolvePathInHome(demoPath)
    return lstatSync(realPath, { throwIfNoEntry: false })?.isSymbolicLink() ? readlinkSync(realPath) : null
  }

  toDemoPath(realPath: string): string {
    return path.posix.join(DEMO_HOME_FOLDER, path.relative(this.root, realPath).split(path.sep).join('/'))
  }

  isFile(demoPath: string): boolean {
    return statSync(this.toRealPath(demoPath), { throwIfNoEntry: false })?.isFile() ?? false
  }

  isFolder(demoPath: string): boolean {
    return statSync(this.toRealPath(demoPath), { throwIfNoEntry: false })?.isDirectory() ?? false
  }

  readBytes(demoPath: string): Buffer {
    if (!this.isFile(demoPath))
      throw new RequestError(`There is no file ${demoPath}.`, { code: 'NOT_FOUND', status: 404 })
    return readFileSync(this.toRealPath(demoPath))
  }

  readText(demoPath: string): string {
    return this.readBytes(demoPath).toString('utf8')
  }

  write(demoPath: string, content: string | Uint8Array): void {
    const realPath = this.toRealPath(demoPath)
    mkdirSync(path.dirname(realPath), { recursive: true })
    writeFileSync(realPath, content)
  }

  createFolder(demoPath: string): void {
    mkdirSync(this.toRealPath(demoPath), { recursive: true })
  }

  removeFileOrFolder(demoPath: string): void {
    rmSync(this.toRealPath(demoPath), { recursive: true, force: true })
  }

  listFolder(demoPath: string): DiskEntry[] {
    if (!this.isFolder(demoPath))
      throw new RequestError(`There is no folder ${demoPath}.`, { code: 'NOT_FOUND' })
    const folder = this.toRealPath(demoPath)
    // A linked folder may hold the one in which it lies.
    const isListed = (entry: Dirent) =>
      !entry.isSymbolicLink() ||
      (this.isInsideHome(path.join(folder, entry.name)) && this.isFile(`${demoPath}/${entry.name}`))
    return readdirSync(folder, { withFileTypes: true })
      .filter(entry => entry.name !== '.git' && isListed(entry))
      .map(entry => ({ name: entry.name, kind: entry.isDirectory() ? 'directory' : 'file' }) as const)
      .sort((one, other) => one.kind.localeCompare(other.kind) || one.name.localeCompare(other.name))
  }

  /** Every file below a folder, as paths relative to it. */
  listFilesRecursively(demoPath: string): string[] {
    return this.listFolder(demoPath).flatMap(({ name, kind }) =>
      kind === 'file'
        ? [name]
        : this.listFilesRecursively(`${demoPath}/${name}`).map(each => `${name}/${each}`),
    )
  }
}
