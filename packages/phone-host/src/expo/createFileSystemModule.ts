// The phone's file system: a folder on this machine that is deleted together with the simulated phone.
import {
  cpSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import path from 'node:path'
import { fileURLToPath, pathToFileURL } from 'node:url'
import type { SimulatedAppHost } from '../appHost.ts'
import type { JsEngineValue } from '../engine/jsEngine.ts'

/**
 * Throws for anything but a file URL, so the methods below accept no plain paths.
 */
const pathOf = ({ uri }: { uri: string }) => fileURLToPath(uri)
/**
 * The check for existence comes first because `statSync` throws on a missing path.
 */
const isFolder = (filePath: string) => existsSync(filePath) && statSync(filePath).isDirectory()
const errorWithCode = (code: string, message: string) => Object.assign(new Error(message), { code })

/**
 * Path of a file after it is copied, moved or downloaded to `to`. If `to` is an existing folder, the file goes into
 * that folder.
 */
const targetPath = (to: { uri: string }, name: string) =>
  isFolder(pathOf(to)) ? path.join(pathOf(to), name) : pathOf(to)

/**
 * File and folder objects carry only a `uri`, and their methods turn it into a path and ask the
 * disk on each call, so nothing has to be kept in step. Only open handles and running uploads have
 * state, held in weak maps keyed by the app's object. Objects created here go through `getModule`,
 * because the entries below are implementations and not classes.
 */
export function createFileSystemModule(
  { device }: SimulatedAppHost,
  getModule: (name: string) => JsEngineValue,
): Record<string, JsEngineValue> {
  // Spread into both the file and the directory class; they rely on nothing but `this.uri`.
  const sharedMethods = {
    validatePath: () => {},
    // With /a/x.txt as source and an existing folder /b as target, the copy is /b/x.txt. If /b
    // doesn't exist, the copy itself is named /b. `recursive` is what allows folders to be copied.
    async copy(this: { uri: string }, to: { uri: string }) {
      cpSync(pathOf(this), targetPath(to, path.basename(pathOf(this))), { recursive: true })
    },
    async move(this: { uri: string }, to: { uri: string }) {
      const target = targetPath(to, path.basename(pathOf(this)))
      renameSync(pathOf(this), target)
      // The object follows its file: later calls on it use the new place.
      this.uri = String(pathToFileURL(target))
    },
    // Removes folders with their contents. Without `force`, a missing path throws.
    delete(this: { uri: string }) {
      rmSync(pathOf(this), { recursive: true })
    },
  }
  const unreadBytes = new WeakMap<object, Buffer>()
  const uploads = new WeakMap<object, AbortController>()
  return {
    constants: {
      documentDirectory: device.folderUrl('documents'),
      cacheDirectory: device.folderUrl('cache'),
      totalDiskSpace: 1e11,
      availableDiskSpace: 5e10,
    },
    // `isDirectory` is null when nothing exists at the address, which keeps that case apart from a
    // plain file.
    info: (uri: string) => {
      const filePath = fileURLToPath(uri)
      return { exists: existsSync(filePath), isDirectory: existsSync(filePath) ? isFolder(filePath) : null }
    },
    downloadFileAsync: async (url: string, to: { uri: string }, options?: JsEngineValue) => {
      const response = await fetch(url, { headers: { ...options?.headers } })
      // `fetch` resolves for error statuses too, so they have to be turned into a rejection here.
      if (!response.ok)
        throw errorWithCode('ERR_UNABLE_TO_DOWNLOAD', `response has status: ${response.status}`)
      // The name comes from the last part of the URL's path, without the query:
      // /files/a%20b.pdf?v=2 gives "a b.pdf". A bare / has no last part, so the name becomes
      // "download". It is used only if `to` is an existing folder.
      const target = targetPath(to, path.basename(decodeURIComponent(new URL(url).pathname)) || 'download')
      // Checked before the body is read and written, so a refused download leaves the existing
      // file as it was.
      if (existsSync(target) && !options?.idempotent)
        throw errorWithCode('ERR_DESTINATION_ALREADY_EXISTS', 'Destination already exists')
      writeFileSync(target, Buffer.from(await response.arrayBuffer()))
      return new (getModule('FileSystem').FileSystemFile)(String(pathToFileURL(target))).uri
    },
    FileSystemFile: {
      ...sharedMethods,
      construct: (file: JsEngineValue, uri: string) => {
        file.uri = uri
      },
      get: {
        // A folder at the same path doesn't count as an existing file.
        exists: (file: { uri: string }) => existsSync(pathOf(file)) && !isFolder(pathOf(file)),
        size: (file: { uri: string }) => (existsSync(pathOf(file)) ? statSync(pathOf(file)).size : null),
        type: () => null,
        modificationTime: (file: { uri: string }) => statSync(pathOf(file)).mtimeMs,
        contentUri: ({ uri }: { uri: string }) => uri,
      },
      create(this: { uri: string }, options?: { intermediates?: boolean; overwrite?: boolean }) {
        // Parents must be made before the file is written, as `writeFileSync` doesn't create them.
        if (options?.intermediates) mkdirSync(path.dirname(pathOf(this)), { recursive: true })
        if (existsSync(pathOf(this)) && !options?.overwrite)
          throw errorWithCode('ERR_UNABLE_TO_CREATE', 'file already exists')
        // With `overwrite`, this empties a file that already exists.
        writeFileSync(pathOf(this), '')
      },
      // Replaces the whole content. The encoding says how a string becomes bytes, with UTF-8 as
      // the default.
      async write(this: { uri: string }, content: JsEngineValue, options?: { encoding?: BufferEncoding }) {
        writeFileSync(pathOf(this), Buffer.from(content, options?.encoding))
      },
      async text(this: { uri: string }) {
        return readFileSync(pathOf(this), 'utf8')
      },
      async bytes(this: { uri: string }) {
        // Copies the data into a plain `Uint8Array`, since `readFileSync` returns a `Buffer`.
        return new Uint8Array(readFileSync(pathOf(this)))
      },
      async base64(this: { uri: string }) {
        return readFileSync(pathOf(this), 'base64')
      },
      // Reads the whole file now, so the handle doesn't see later changes on disk.
      open(this: { uri: string }) {
        return new (getModule('FileSystem').FileSystemFileHandle)(readFileSync(pathOf(this)))
      },
    },
    FileSystemFileHandle: {
      construct: (handle: JsEngineValue, bytes: Buffer) => {
        unreadBytes.set(handle, bytes)
      },
      // Splits the remaining bytes in two. With 10 bytes left and a length of 4, it returns the
      // first 4 and keeps 6; the calls after that return 4, then 2, then none. A closed handle
      // reads as empty.
      readBytesSync(this: object, length: number) {
        const bytes = unreadBytes.get(this) ?? Buffer.alloc(0)
        unreadBytes.set(this, bytes.subarray(length))
        return bytes.subarray(0, length)
      },
      close(this: object) {
        unreadBytes.delete(this)
      },
    },
    FileSystemUploadTask: {
      async start(this: object, url: string, file: { uri: string }, { httpMethod, headers }: JsEngineValue) {
        const abortController = new AbortController()
        // Stored before the request starts, so that `cancel` can find it while `start` is waiting.
        uploads.set(this, abortController)
        const response = await fetch(url, {
          method: httpMethod,
          headers: { ...headers },
          body: readFileSync(pathOf(file)),
          signal: abortController.signal,
        })
        // Error statuses are returned like any other; only a failed or aborted request rejects.
        return {
          status: response.status,
          headers: Object.fromEntries(response.headers),
          body: await response.text(),
        }
      },
      // Does nothing for a task that was never started.
      cancel(this: object) {
        uploads.get(this)?.abort()
      },
    },
    FileSystemDirectory: {
      ...sharedMethods,
      // Gives every folder address a trailing slash, the same form that `listAsRecords` returns.
      construct: (folder: JsEngineValue, uri: string) => {
        folder.uri = uri.endsWith('/') ? uri : `${uri}/`
      },
      get: { exists: (folder: { uri: string }) => isFolder(pathOf(folder)) },
      create(this: { uri: string }, options?: { intermediates?: boolean; idempotent?: boolean }) {
        if (existsSync(pathOf(this)) && !options?.idempotent)
          throw errorWithCode('ERR_UNABLE_TO_CREATE', 'directory already exists')
        // `idempotent` needs `recursive` because `mkdirSync` otherwise throws for a folder that
        // exists. As a result it creates missing parents as well.
        mkdirSync(pathOf(this), { recursive: options?.intermediates || options?.idempotent })
      },
      info(this: { uri: string }) {
        return { exists: true, uri: this.uri, modificationTime: statSync(pathOf(this)).mtimeMs }
      },
      // Lists direct children only; folders are marked by a slash at the end of their address.
      listAsRecords(this: { uri: string }) {
        return readdirSync(pathOf(this), { withFileTypes: true }).map(entry => ({
          isDirectory: entry.isDirectory(),
          uri: `${pathToFileURL(path.join(pathOf(this), entry.name))}${entry.isDirectory() ? '/' : ''}`,
        }))
      },
    },
  }
}
