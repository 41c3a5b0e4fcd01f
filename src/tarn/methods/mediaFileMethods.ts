// Methods that return the URL of a file on the computer, or its size and type.
import { addressPart } from '@tarn/shared/addressPart'
import { t } from '@/i18n'
import type { ComputerClient } from '../adapter/computerClient'
import type { FeatureModule } from '../adapter/computerFeatureModule'
import { fetchWithTimeout } from '../adapter/fetchWithTimeout'
import { requestFilePreviewGrant } from '../adapter/requestFilePreviewGrant'
import { fileKind, fileViewer } from '../files/fileKind'
import type { MediaRef } from '../files/mediaRef'
import { isNetworkPathOutsideProject } from '../files/paths'
import { NOT_FOUND_CODE, TarnRpcError } from '../link/requestErrors'
import {
  attachmentUrlPath,
  computerWebOrigin,
  createAuthorizationHeaders,
  isMediaAssetOrLocalFile,
  type UriSource,
} from '../media/computerUrls'
import { libraryItem } from './libraryMethods'
import {
  findProjectFolder,
  pathOutsideProject,
  resolveMentionedFile,
  returnFallbackIfRequestRefused,
} from './resolveMentionedFiles'

interface MediaParams {
  ref: MediaRef
}

/** `missing` is set if the computer reports that the file no longer exists. */
export interface MediaInfo {
  size?: number
  mimeType?: string
  missing?: true
}

const INFO_TIMEOUT_MS = 30_000

export const mediaModule = {
  methods: {
    'media.source': (computer: ComputerClient, { ref, download }: MediaParams & { download?: boolean }) =>
      mediaSource(computer, ref, download === true),

    /** Returns a URL for which the computer sends the file as a download. */
    'media.downloadSource': (computer: ComputerClient, { ref }: MediaParams) =>
      mediaSource(computer, ref, true),

    /** Returns the size and type of a file, as far as the computer reports them. */
    async 'media.info'(computer: ComputerClient, { ref }: MediaParams): Promise<MediaInfo> {
      const isText = 'path' in ref && fileViewer(fileKind(ref.path)) === 'code'
      try {
        const { uri, headers } = await mediaSource(computer, ref, isText)
        const init = { method: 'HEAD', headers }
        const response = await fetchWithTimeout(computer.phone, INFO_TIMEOUT_MS, uri, init, reply => reply)
        // Text files are usually read over the link, so a 404 here doesn't mean that the file is missing.
        if (!response.ok) return response.status === 404 && !isText ? { missing: true } : {}
        const size = Number(response.headers.get('content-length'))
        const mimeType = response.headers.get('content-type')?.split(';', 1)[0]?.trim()
        return { ...(size > 0 && Number.isFinite(size) && { size }), ...(mimeType && { mimeType }) }
      } catch (failure) {
        if (failure instanceof TarnRpcError && failure.code === NOT_FOUND_CODE) return { missing: true }
        throw failure
      }
    },
  },
} satisfies FeatureModule

export async function mediaSource(
  computer: ComputerClient,
  ref: MediaRef,
  asDownload: boolean,
): Promise<UriSource> {
  const address = await mediaPath(computer, ref)
  const target = asDownload ? `${address}${address.includes('?') ? '&' : '?'}download=1` : address
  const { credentials } = computer
  return { uri: computerWebOrigin(credentials) + target, headers: createAuthorizationHeaders(credentials) }
}

async function mediaPath(computer: ComputerClient, ref: MediaRef): Promise<string> {
  if ('attachmentId' in ref) return attachmentUrlPath(ref.attachmentId) ?? throwCannotLoadFile()
  const asset = 'mediaAssetPath' in ref ? ref.mediaAssetPath : 'path' in ref ? ref.path : ''
  if (isMediaAssetOrLocalFile(asset)) return asset
  return `/api/local-image?${await createFileQueryString(computer, ref)}`
}

/**
 * Returns the URL parameters with which the computer's web server finds a file. If necessary, they include a grant,
 * which is a permission to read this one file.
 */
export async function createFileQueryString(computer: ComputerClient, ref: MediaRef): Promise<string> {
  if ('libraryId' in ref) {
    const { path } = await libraryItem(computer, ref.libraryId)
    return toQueryString({ path, grant: await requestFilePreviewGrant(computer, path) })
  }
  if (!('path' in ref)) return throwCannotLoadFile()
  const file = await resolveMentionedFile(computer, ref)
  const { path, threadId } = file
  const cwd = await findProjectFolder(computer, file)
  if (isNetworkPathOutsideProject(path, cwd)) return throwCannotLoadFile()
  const outsidePath = pathOutsideProject(computer, file, cwd)
  // If the grant is refused, the computer's web server decides whether to send the file.
  const grant =
    outsidePath === null
      ? undefined
      : await requestFilePreviewGrant(computer, outsidePath).catch(returnFallbackIfRequestRefused(undefined))
  return toQueryString({ path, cwd, threadId: threadId && (await computer.threadIdFor(threadId)), grant })
}

export function throwCannotLoadFile(): never {
  throw new TarnRpcError(t("This file can't be loaded from your computer."), NOT_FOUND_CODE)
}

function toQueryString(fields: Record<string, string | undefined>): string {
  return Object.entries(fields)
    .flatMap(([name, value]) => (value ? `${name}=${addressPart(value)}` : []))
    .join('&')
}
