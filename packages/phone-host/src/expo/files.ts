// The phone's files: a folder of this machine that goes with the phone.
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
import type { Foreign } from '../engine/engine.ts'
import type { Host } from '../host.ts'

const placeOf = ({ uri }: { uri: string }) => fileURLToPath(uri)
/**
 * Gives false for a missing path, where `statSync` alone would throw.
 */
const isFolder = (place: string) => existsSync(place) && statSync(place).isDirectory()
/**
 * An error with a `code` beside its message, so that callers can tell refusals apart.
 */
const refusal = (code: string, message: string) => Object.assign(new Error(message), { code })

/** Where something lands that is put there: inside, when there is a folder. */
const landing = (to: { uri: string }, name: string) =>
  isFolder(placeOf(to)) ? path.join(placeOf(to), name) : placeOf(to)

/**
 * Serves the app's files straight from the disk. An address is turned into a path at the moment of
 * each call, and missing files mostly surface as errors thrown by Node. Handles and uploads are
 * the exception to this plain scheme: what they need between calls lies in the two weak maps,
 * under the app's own object.
 */
export function fileSystem({ device }: Host, moduleOf: (name: string) => Foreign): Record<string, Foreign> {
  // Shared by files and folders, which both keep their address in `uri`.
  const moves = {
    validatePath: () => {},
    async copy(this: { uri: string }, to: { uri: string }) {
      // The name is the last part of the source path, and a slash at its end is ignored: copying
      // /a/docs/ to an existing /b/ makes /b/docs.
      cpSync(placeOf(this), landing(to, path.basename(placeOf(this))), { recursive: true })
    },
    async move(this: { uri: string }, to: { uri: string }) {
      // Worked out once, before the rename, because the same path is needed again for the new
      // address.
      const target = landing(to, path.basename(placeOf(this)))
      renameSync(placeOf(this), target)
      this.uri = String(pathToFileURL(target))
    },
    delete(this: { uri: string }) {
      // Takes a folder's contents along and throws if there is nothing to delete.
      rmSync(placeOf(this), { recursive: true })
    },
  }
  const unread = new WeakMap<object, Buffer>()
  const uploads = new WeakMap<object, AbortController>()
  return {
    constants: {
      documentDirectory: device.address('documents'),
      cacheDirectory: device.address('cache'),
      totalDiskSpace: 1e11,
      availableDiskSpace: 5e10,
    },
    info: (uri: string) => {
      const place = fileURLToPath(uri)
      // Null means that there is nothing at this address, false that it is a file.
      return { exists: existsSync(place), isDirectory: existsSync(place) ? isFolder(place) : null }
    },
    downloadFileAsync: async (url: string, to: { uri: string }, options?: Foreign) => {
      const answer = await fetch(url, { headers: { ...options?.headers } })
      // Without this check the body of an error page would be saved as the file.
      if (!answer.ok) throw refusal('ERR_UNABLE_TO_DOWNLOAD', `response has status: ${answer.status}`)
      // Decoded before the name is cut out, so "/pics/my%20cat.png" lands as "my cat.png". A path
      // that ends in no name, such as "/", falls back to "download". When `to` is no existing
      // folder, it is itself the full path of the new file.
      const target = landing(to, path.basename(decodeURIComponent(new URL(url).pathname)) || 'download')
      // An existing file is replaced only with `idempotent`; otherwise the download is refused
      // before anything is written.
      if (existsSync(target) && !options?.idempotent)
        throw refusal('ERR_DESTINATION_ALREADY_EXISTS', 'Destination already exists')
      writeFileSync(target, Buffer.from(await answer.arrayBuffer()))
      // Builds a file object of the module's own class, so the address returned is the one its
      // `construct` stored.
      return new (moduleOf('FileSystem').FileSystemFile)(String(pathToFileURL(target))).uri
    },
    FileSystemFile: {
      ...moves,
      construct: (file: Foreign, uri: string) => {
        file.uri = uri
      },
      get: {
        exists: (file: { uri: string }) => existsSync(placeOf(file)) && !isFolder(placeOf(file)),
        // Null for a missing file, so that it differs from an empty one, whose size is 0.
        size: (file: { uri: string }) => (existsSync(placeOf(file)) ? statSync(placeOf(file)).size : null),
        type: () => null,
        modificationTime: (file: { uri: string }) => statSync(placeOf(file)).mtimeMs,
        contentUri: ({ uri }: { uri: string }) => uri,
      },
      create(this: { uri: string }, options?: { intermediates?: boolean; overwrite?: boolean }) {
        // Done ahead of the check below, so the parent folders stay even if the file is then
        // refused.
        if (options?.intermediates) mkdirSync(path.dirname(placeOf(this)), { recursive: true })
        if (existsSync(placeOf(this)) && !options?.overwrite)
          throw refusal('ERR_UNABLE_TO_CREATE', 'file already exists')
        // Creates an empty file, or empties the old one when overwriting.
        writeFileSync(placeOf(this), '')
      },
      async write(this: { uri: string }, content: Foreign, options?: { encoding?: BufferEncoding }) {
        // Replaces what was there. Text is read as UTF-8 unless an encoding such as base64 is
        // named.
        writeFileSync(placeOf(this), Buffer.from(content, options?.encoding))
      },
      async text(this: { uri: string }) {
        return readFileSync(placeOf(this), 'utf8')
      },
      async bytes(this: { uri: string }) {
        return new Uint8Array(readFileSync(placeOf(this)))
      },
      async base64(this: { uri: string }) {
        return readFileSync(placeOf(this), 'base64')
      },
      open(this: { uri: string }) {
        // The handle gets the bytes as they are now and never returns to the disk.
        return new (moduleOf('FileSystem').FileSystemFileHandle)(readFileSync(placeOf(this)))
      },
    },
    FileSystemFileHandle: {
      construct: (handle: Foreign, bytes: Buffer) => {
        unread.set(handle, bytes)
      },
      // Each call takes from the front. Of 5 bytes, reading 3 gives the first 3 and leaves 2;
      // reading 3 again gives those 2, and then an empty result marks the end. `subarray` cuts a
      // length that is too large down to what is there.
      readBytesSync(this: object, length: number) {
        const bytes = unread.get(this) ?? Buffer.alloc(0)
        unread.set(this, bytes.subarray(length))
        return bytes.subarray(0, length)
      },
      // Drops the remaining bytes; reading afterwards gives an empty result.
      close(this: object) {
        unread.delete(this)
      },
    },
    FileSystemUploadTask: {
      async start(this: object, url: string, file: { uri: string }, { httpMethod, headers }: Foreign) {
        const stop = new AbortController()
        // Must be set before the first wait, or `cancel` would find nothing to stop.
        uploads.set(this, stop)
        // The whole file is read into memory before it is sent.
        const answer = await fetch(url, {
          method: httpMethod,
          headers: { ...headers },
          body: readFileSync(placeOf(file)),
          signal: stop.signal,
        })
        // Returned whatever the status is, so the caller has to look at `status`.
        return {
          status: answer.status,
          headers: Object.fromEntries(answer.headers),
          body: await answer.text(),
        }
      },
      cancel(this: object) {
        uploads.get(this)?.abort()
      },
    },
    FileSystemDirectory: {
      ...moves,
      construct: (folder: Foreign, uri: string) => {
        // Keeps one form for folder addresses: "docs" and "docs/" both end up with the slash.
        folder.uri = uri.endsWith('/') ? uri : `${uri}/`
      },
      get: { exists: (folder: { uri: string }) => isFolder(placeOf(folder)) },
      create(this: { uri: string }, options?: { intermediates?: boolean; idempotent?: boolean }) {
        if (existsSync(placeOf(this)) && !options?.idempotent)
          throw refusal('ERR_UNABLE_TO_CREATE', 'directory already exists')
        // With neither option only the last folder is made, and a missing parent throws.
        // `recursive` also keeps an existing folder from being an error, which `idempotent` relies
        // on.
        mkdirSync(placeOf(this), { recursive: options?.intermediates || options?.idempotent })
      },
      listAsRecords(this: { uri: string }) {
        // The entry types come with the listing, so no further look at each child is needed.
        return readdirSync(placeOf(this), { withFileTypes: true }).map(entry => ({
          isDirectory: entry.isDirectory(),
          uri: `${pathToFileURL(path.join(placeOf(this), entry.name))}${entry.isDirectory() ? '/' : ''}`,
        }))
      },
    },
  }
}
