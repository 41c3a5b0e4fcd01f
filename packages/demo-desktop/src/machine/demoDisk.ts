// The home folder of the demo computer. Phones see it as "/home/demo", but its files are stored inside the desktop's
// own folder. Neither paths from phones and agents nor symbolic links can lead out of it.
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

/**
 * Maximum length of a path on the demo computer. It leaves room for the home folder's real path, which replaces
 * "/home/demo".
 */
const MAX_PATH_LENGTH = 2000
const isNameTooLong = (name: string) => Buffer.byteLength(name) > 255

interface DiskEntry {
  name: string
  kind: 'file' | 'directory'
}

export class DemoDisk {
  /** The real path of the home folder. */
  readonly root: string

  constructor(folder: string) {
    const root = path.join(path.resolve(folder), 'home')
    mkdirSync(root, { recursive: true })
    this.root = realpathSync(root)
  }

  /** Throws if the path is invalid or leads out of the home folder. The file doesn't have to exist. */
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

  /**
   * Whether a path is still inside the home folder after following all symbolic links. If the file doesn't exist yet,
   * checks its parent folder.
   */
  private isInsideHome(realPath: string): boolean {
    if (realPath === this.root) return true
    if (!lstatSync(realPath, { throwIfNoEntry: false })) return this.isInsideHome(path.dirname(realPath))
    try {
      return `${realpathSync(realPath)}${path.sep}`.startsWith(`${this.root}${path.sep}`)
    } catch {
      // The link points to a file that doesn't exist. Writing to the link would create that file, maybe outside the
      // home folder.
      return false
    }
  }

  /** Returns the target of a symbolic link exactly as it is stored, or null for any other file. */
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
    // Leave out links to folders. A link to its own parent folder would make a list of all files endless.
    const isListed = (entry: Dirent) =>
      !entry.isSymbolicLink() ||
      (this.isInsideHome(path.join(folder, entry.name)) && this.isFile(`${demoPath}/${entry.name}`))
    return readdirSync(folder, { withFileTypes: true })
      .filter(entry => entry.name !== '.git' && isListed(entry))
      .map(entry => ({ name: entry.name, kind: entry.isDirectory() ? 'directory' : 'file' }) as const)
      .sort((one, other) => one.kind.localeCompare(other.kind) || one.name.localeCompare(other.name))
  }

  /** Returns the paths of all files below a folder, relative to that folder. */
  listFilesRecursively(demoPath: string): string[] {
    return this.listFolder(demoPath).flatMap(({ name, kind }) =>
      kind === 'file'
        ? [name]
        : this.listFilesRecursively(`${demoPath}/${name}`).map(each => `${name}/${each}`),
    )
  }
}
