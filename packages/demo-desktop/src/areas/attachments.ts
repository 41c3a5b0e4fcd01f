// Files that phones send along with messages: taken over HTTP, kept in the desktop's folder, given back to
// paired devices.

import { randomUUID } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { addressPart } from '@tarn/shared/addressPart'
import type { Kept, Memory } from '../keep.ts'
import type { Area } from '../service/area.ts'
import { text } from '../service/fields.ts'
import { Refusal } from '../service/refusal.ts'
import type { AttachmentRef } from '../workspace/records.ts'
import type { Workspace } from '../workspace/workspace.ts'

const IMAGE_LIMIT = 10 * 1_048_576
const FILE_LIMIT = 25 * 1_048_576

/** Nothing else could be said in the head of an answer when the file is asked for. */
const LONGEST_NAME = 255
const MIME_TYPE = /^[\w.+-]+\/[\w.+-]+(?:;[\x20-\x7e]*)?$/

/** Shown in a browser these could run script in the desktop's own name, so they are only ever saved. */
const onlySaved = /html|xml|svg|javascript/i

export type Attachments = Kept<AttachmentRef[], AttachmentRef[]>

export function openAttachments(memory: Memory): Attachments {
  return memory.value<AttachmentRef[]>('attachments', () => [])
}

const uploadsIn = (folder: string) => path.join(folder, 'uploads')

export function attachedBytes(folder: string, id: string): Buffer {
  return readFileSync(path.join(uploadsIn(folder), path.basename(id)))
}

export function attachmentsArea(
  folder: string,
  kept: Attachments,
  workspace: Workspace,
  rooms: { holds(attachmentId: string): boolean },
): Area {
  const uploads = uploadsIn(folder)
  mkdirSync(uploads, { recursive: true })
  const fileOf = (id: string) => path.join(uploads, id)
  const isSent = (id: string) =>
    rooms.holds(id) ||
    workspace
      .allThreads()
      .some(thread => thread.messages.some(message => message.attachments.some(each => each.id === id)))

  return {
    routes: [
      {
        at: 'POST /api/attachments/upload',
        async answer({ url, body }) {
          const asked = url.searchParams
          const type = asked.get('type') === 'image' ? 'image' : 'file'
          const threadId = asked.get('threadId')
          if (!threadId) throw new Refusal('An attachment needs a thread.')
          const mimeType = asked.get('mimeType') ?? ''
          const bytes = await body(type === 'image' ? IMAGE_LIMIT : FILE_LIMIT)
          const attachment: AttachmentRef = {
            type,
            id: randomUUID(),
            name: path.basename(asked.get('name') || 'file').slice(-LONGEST_NAME),
            mimeType: MIME_TYPE.test(mimeType) ? mimeType : 'application/octet-stream',
            sizeBytes: bytes.length,
          }
          writeFileSync(fileOf(attachment.id), bytes)
          kept.record([...kept.now, attachment])
          return { body: attachment }
        },
      },
      {
        at: 'POST /api/attachments/cancel',
        async answer({ json }) {
          const id = text(await json(), 'attachmentId')
          if (!kept.now.some(each => each.id === id)) return { status: 404 }
          if (isSent(id)) return { status: 409 }
          kept.record(kept.now.filter(each => each.id !== id))
          rmSync(fileOf(id), { force: true })
          return { body: {} }
        },
      },
      {
        at: 'GET /attachments/*',
        answer({ url }) {
          const id = decodeURIComponent(url.pathname.slice('/attachments/'.length))
          const attachment = kept.now.find(each => each.id === id)
          if (!attachment || !existsSync(fileOf(id))) return { status: 404 }
          return fileAnswer(readFileSync(fileOf(id)), attachment.mimeType, attachment.name, url)
        },
      },
    ],
  }
}

export function fileAnswer(body: Buffer, mimeType: string, name: string, url: URL) {
  const save = url.searchParams.has('download') || onlySaved.test(mimeType)
  const disposition = `${save ? 'attachment' : 'inline'}; filename*=UTF-8''${addressPart(name)}`
  return { body, headers: { 'content-type': mimeType, 'content-disposition': disposition } }
}
