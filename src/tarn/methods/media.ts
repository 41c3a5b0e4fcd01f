// Under which addresses the files of the computer can be fetched, and what is known of them before that.
import { t } from '@/i18n'
import type { Computer } from '../adapter/computer'
import type { FeatureModule } from '../adapter/featureModule'
import { fileKind, fileViewer } from '../files/kinds'
import type { MediaRef } from '../files/mediaRef'
import { isAbsolutePath, relativeInsideDir } from '../files/paths'
import { TarnRpcError } from '../link/failures'
import {
  attachmentAddress,
  computerOrigin,
  credentialHeaders,
  isPictureAddress,
  type UriSource,
} from '../media/computerAddresses'
import { id, list, nullable, optional, or, record, text } from '../shapes/shapes'

interface MediaQuestion {
  ref: MediaRef
}

/** `missing`: the computer says that the file is gone. */
export interface MediaInfo {
  size?: number
  mimeType?: string
  missing?: true
}

export const mediaModule = {
  methods: {
    'media.source': (computer: Computer, { ref, download }: MediaQuestion & { download?: boolean }) =>
      sourceOf(computer, ref, download === true),

    /** The computer sends it as a file to be saved. */
    'media.downloadSource': (computer: Computer, { ref }: MediaQuestion) => sourceOf(computer, ref, true),

    /** Never fails: what can't be found out is left out. */
    async 'media.info'(computer: Computer, { ref }: MediaQuestion): Promise<MediaInfo> {
      const isText = 'path' in ref && fileViewer(fileKind(ref.path)) === 'code'
      try {
        const { uri, headers } = await sourceOf(computer, ref, isText)
        const reply = await computer.phone.fetch(uri, { method: 'HEAD', headers })
        if (!reply.ok) return reply.status === 404 && !isText ? { missing: true } : {}
        const size = Number(reply.headers.get('content-length'))
        const mimeType = reply.headers.get('content-type')?.split(';', 1)[0]?.trim()
        return { ...(size > 0 && Number.isFinite(size) && { size }), ...(mimeType && { mimeType }) }
      } catch (failure) {
        return failure instanceof TarnRpcError ? { missing: true } : {}
      }
    },
  },
} satisfies FeatureModule

export async function sourceOf(computer: Computer, ref: MediaRef, download: boolean): Promise<UriSource> {
  const address = await addressOf(computer, ref)
  const saved = download ? `${address}${address.includes('?') ? '&' : '?'}download=1` : address
  const { credentials } = computer
  return { uri: computerOrigin(credentials) + saved, headers: credentialHeaders(credentials) }
}

async function addressOf(computer: Computer, ref: MediaRef): Promise<string> {
  if ('attachmentId' in ref) return attachmentAddress(ref.attachmentId) ?? unloadable()
  if ('libraryId' in ref) {
    const path = await libraryPath(computer, ref.libraryId)
    return localImage({ path, grant: await grantFor(computer, path) })
  }
  const asset = 'mediaAssetPath' in ref ? ref.mediaAssetPath : ref.path
  if (isPictureAddress(asset)) return asset
  if (!('path' in ref)) return unloadable()

  const { path, projectId, worktreePath, threadId } = ref
  const cwd = projectId ? await computer.cwd(projectId, worktreePath).catch(() => undefined) : undefined
  const isOutside = isAbsolutePath(path) && relativeInsideDir(path, cwd ?? '') === null
  const grant = isOutside ? await grantFor(computer, path).catch(() => undefined) : undefined
  return localImage({ path, cwd, threadId, grant })
}

export function unloadable(): never {
  throw new TarnRpcError(t("This file can't be loaded from your computer."))
}

function localImage(query: Record<string, string | undefined>): string {
  const asked = Object.entries(query).flatMap(([name, value]) =>
    value ? `${name}=${encodeURIComponent(value)}` : [],
  )
  return `/api/local-image?${asked.join('&')}`
}

const previewGrant = record({ grant: optional(id) })
const library = record({ items: or(list(record({ id, path: nullable(text) })), []) })

/** The computer hands out files outside of its projects one by one. */
export async function grantFor(computer: Computer, path: string): Promise<string | undefined> {
  return (await computer.ask('projects.createLocalFilePreviewGrant', { path }, previewGrant)).grant
}

export async function libraryPath(computer: Computer, libraryId: string): Promise<string> {
  const { items } = await computer.ask('library.list', { includeTrashed: true }, library)
  const item = items.find(each => each.id === libraryId)
  if (!item) throw new TarnRpcError(t('That file is no longer in the library.'))
  if (!item.path) throw new TarnRpcError(t('This file is not on your computer.'))
  return item.path
}
