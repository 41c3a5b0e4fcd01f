// Files that phones attach to messages. They are uploaded over HTTP, stored in the desktop's folder, and served to
// paired devices.

import { randomUUID } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { addressPart } from '@tarn/shared/addressPart'
import type { DesktopStateStorage, PersistentStateStore } from '../desktopStateStorage.ts'
import type { ApiEndpoints } from '../service/endpoints.ts'
import { readTextField } from '../service/fields.ts'
import { RequestError } from '../service/requestError.ts'
import type { DesktopWorkspace } from '../workspace/desktopWorkspace.ts'
import type { AttachmentReference } from '../workspace/workspaceTypes.ts'

/**
 * The upload route passes one of these limits to `body`: 10,485,760 bytes for an image, 26,214,400
 * for a file.
 */
const MAX_IMAGE_BYTES = 10 * 1_048_576
const MAX_FILE_BYTES = 25 * 1_048_576

/** Limits for file names and MIME types, because both are sent in response headers. */
const MAX_NAME_LENGTH = 255
/**
 * Accepts a type and a subtype, optionally followed by `;` and printable ASCII. `text/plain;
 * charset=utf-8` passes, while `image` (no slash) and any value with a line break fail, so a
 * stored type can't start a new header line.
 */
const MIME_TYPE = /^[\w.+-]+\/[\w.+-]+(?:;[\x20-\x7e]*)?$/

/**
 * Files of these types can contain scripts, which a browser would run with the desktop's origin. They are therefore
 * always downloaded, never displayed.
 */
const DOWNLOAD_ONLY_TYPES = /html|xml|svg|javascript/i

/**
 * State and event have the same type here: `record` takes the complete new list, not a change to
 * it.
 */
export type AttachmentStore = PersistentStateStore<AttachmentReference[], AttachmentReference[]>

export function openAttachmentStore(storage: DesktopStateStorage): AttachmentStore {
  return storage.openValueStore<AttachmentReference[]>('attachments', () => [])
}

const uploadFolder = (dataFolder: string) => path.join(dataFolder, 'uploads')

/**
 * `path.basename` drops any folders in the id, so `../../notes` is looked up as `notes` in the
 * upload folder. Throws if there is no such file.
 */
export function readAttachment(dataFolder: string, id: string): Buffer {
  return readFileSync(path.join(uploadFolder(dataFolder), path.basename(id)))
}

export function attachmentEndpoints(
  dataFolder: string,
  store: AttachmentStore,
  workspace: DesktopWorkspace,
  rooms: { hasAttachment(attachmentId: string): boolean },
  plain: boolean,
): ApiEndpoints {
  const uploads = uploadFolder(dataFolder)
  // `recursive` also creates a missing data folder, and makes the call succeed if the folder
  // already exists.
  mkdirSync(uploads, { recursive: true })
  const filePath = (id: string) => path.join(uploads, id)
  // An attachment counts as sent once a room or a message of any thread refers to it. Cancelling
  // depends on this, because deleting such a file would leave a message with a dead link.
  const isSent = (id: string) =>
    rooms.hasAttachment(id) ||
    workspace
      .allThreads()
      .some(thread => thread.messages.some(message => message.attachments.some(each => each.id === id)))

  return {
    routes: [
      {
        pattern: 'POST /api/attachments/upload',
        async respond({ url, body }) {
          const params = url.searchParams
          // Every value other than exactly `image` is treated as a file and gets the larger limit.
          const type = params.get('type') === 'image' ? 'image' : 'file'
          const threadId = params.get('threadId')
          if (!threadId) throw new RequestError('An attachment needs a thread.')
          const mimeType = params.get('mimeType') ?? ''
          const bytes = await body(type === 'image' ? MAX_IMAGE_BYTES : MAX_FILE_BYTES)
          // An empty name becomes `file`, like a missing one. The cut keeps the end of the name,
          // so the extension survives: a name of 300 characters loses its first 45.
          const attachment: AttachmentReference = {
            type,
            id: randomUUID(),
            name: path.basename(params.get('name') || 'file').slice(-MAX_NAME_LENGTH),
            mimeType: MIME_TYPE.test(mimeType) ? mimeType : 'application/octet-stream',
            sizeBytes: bytes.length,
          }
          // The file is written before its entry is recorded. If writing fails, no entry points to
          // a missing file.
          writeFileSync(filePath(attachment.id), bytes)
          store.record([...store.current, attachment])
          // Only the reply omits the size; the stored entry keeps it.
          return { body: plain ? { ...attachment, sizeBytes: undefined } : attachment }
        },
      },
      {
        pattern: 'POST /api/attachments/cancel',
        async respond({ json }) {
          const id = readTextField(await json(), 'attachmentId')
          if (!store.current.some(each => each.id === id)) return { status: 404 }
          if (isSent(id)) return { status: 409 }
          // The entry goes before the file, so a failed deletion leaves an unlisted file rather
          // than an entry without one. `force` ignores a file that is already gone.
          store.record(store.current.filter(each => each.id !== id))
          rmSync(filePath(id), { force: true })
          return { body: {} }
        },
      },
      {
        pattern: 'GET /attachments/*',
        respond({ url }) {
          const id = decodeURIComponent(url.pathname.slice('/attachments/'.length))
          // The id must match a stored entry before it becomes part of a path. The file is checked
          // as well, because an entry can outlast it.
          const attachment = store.current.find(each => each.id === id)
          if (!attachment || !existsSync(filePath(id))) return { status: 404 }
          return createFileResponse(readFileSync(filePath(id)), attachment.mimeType, attachment.name, url)
        },
      },
    ],
  }
}

export function createFileResponse(body: Buffer, mimeType: string, name: string, requestUrl: URL) {
  // The `download` parameter counts even without a value. `image/png` is displayed without it, but
  // `image/svg+xml` matches `svg` and is downloaded regardless.
  const isDownload = requestUrl.searchParams.has('download') || DOWNLOAD_ONLY_TYPES.test(mimeType)
  const disposition = `${isDownload ? 'attachment' : 'inline'}; filename*=UTF-8''${addressPart(name)}`
  return { body, headers: { 'content-type': mimeType, 'content-disposition': disposition } }
}
