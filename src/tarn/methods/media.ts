// Under which addresses the files of the computer can be fetched, and what is known of them before that.
import { addressPart } from '@tarn/shared/addressPart'
import { t } from '@/i18n'
import type { Computer } from '../adapter/computer'
import type { FeatureModule } from '../adapter/featureModule'
import { grantFor } from '../adapter/grantFor'
import { fileKind, fileViewer } from '../files/kinds'
import type { MediaRef } from '../files/mediaRef'
import { callsAnotherHost } from '../files/paths'
import { MISSING, TarnRpcError } from '../link/failures'
import {
  attachmentAddress,
  computerOrigin,
  credentialHeaders,
  isPictureAddress,
  type UriSource,
} from '../media/computerAddresses'
import { fileMeant, ifRefused, pathOutside, projectFolderOf } from './filesMeant'
import { libraryItem } from './library'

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

    /** What the computer doesn't say is left out. */
    async 'media.info'(computer: Computer, { ref }: MediaQuestion): Promise<MediaInfo> {
      // A `ref` without a `path`, such as an attachment or a library item, never counts as text.
      // For text, the address asks for a download, and a 404 below isn't taken as proof that the
      // file is gone.
      const isText = 'path' in ref && fileViewer(fileKind(ref.path)) === 'code'
      try {
        const { uri, headers } = await sourceOf(computer, ref, isText)
        const reply = await computer.phone.fetch(uri, { method: 'HEAD', headers })
        // Statuses other than 404, such as 403 or 500, give an empty answer, since they say
        // nothing about whether the file exists.
        if (!reply.ok) return reply.status === 404 && !isText ? { missing: true } : {}
        // An absent header is null, which `Number` turns into 0. The check `size > 0` below then
        // drops it, along with NaN and the size of an empty file.
        const size = Number(reply.headers.get('content-length'))
        // Parameters are cut off: `text/plain; charset=utf-8` becomes `text/plain`.
        const mimeType = reply.headers.get('content-type')?.split(';', 1)[0]?.trim()
        return { ...(size > 0 && Number.isFinite(size) && { size }), ...(mimeType && { mimeType }) }
      } catch (failure) {
        // `unloadable` throws this code too, so a file that gets no address counts as missing
        // without any request, even if it is text. Other failures go on to the caller.
        if (failure instanceof TarnRpcError && failure.code === MISSING) return { missing: true }
        throw failure
      }
    },
  },
} satisfies FeatureModule

export async function sourceOf(computer: Computer, ref: MediaRef, download: boolean): Promise<UriSource> {
  const address = await addressOf(computer, ref)
  // An address that already has a query is extended with `&`: `/api/local-image?path=a` becomes
  // `/api/local-image?path=a&download=1`.
  const saved = download ? `${address}${address.includes('?') ? '&' : '?'}download=1` : address
  const { credentials } = computer
  return { uri: computerOrigin(credentials) + saved, headers: credentialHeaders(credentials) }
}

async function addressOf(computer: Computer, ref: MediaRef): Promise<string> {
  if ('attachmentId' in ref) return attachmentAddress(ref.attachmentId) ?? unloadable()
  const asset = 'mediaAssetPath' in ref ? ref.mediaAssetPath : 'path' in ref ? ref.path : ''
  // A `path` may itself be such an address and is then used as it stands. Other values are never
  // joined to the origin directly; they go on as a parameter or are refused.
  if (isPictureAddress(asset)) return asset
  return `/api/local-image?${await localFileQuery(computer, ref)}`
}

/** Names one file to the computer's web server, with a grant where it needs one. */
export async function localFileQuery(computer: Computer, ref: MediaRef): Promise<string> {
  if ('libraryId' in ref) {
    const { path } = await libraryItem(computer, ref.libraryId)
    return query({ path, grant: await grantFor(computer, path) })
  }
  // A `mediaAssetPath` that wasn't accepted as an address ends here.
  if (!('path' in ref)) return unloadable()
  const meant = await fileMeant(computer, ref)
  const { path, threadId } = meant
  const cwd = await projectFolderOf(computer, meant)
  if (callsAnotherHost(path, cwd)) return unloadable()
  const outside = pathOutside(computer, meant, cwd)
  // The computer then says itself whether it hands out the file.
  const grant = outside === null ? undefined : await grantFor(computer, outside).catch(ifRefused(undefined))
  // Fields that are undefined or empty don't appear in the query, so a file without a thread or
  // grant simply lacks those parameters.
  return query({ path, cwd, threadId: threadId && (await computer.threadIdFor(threadId)), grant })
}

export function unloadable(): never {
  throw new TarnRpcError(t("This file can't be loaded from your computer."), MISSING)
}

function query(fields: Record<string, string | undefined>): string {
  return Object.entries(fields)
    .flatMap(([name, value]) => (value ? `${name}=${addressPart(value)}` : []))
    .join('&')
}
