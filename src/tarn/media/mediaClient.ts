// Access to the computer's media service, which uses HTTP instead of the link, and the addresses of its files.
import { addressPart } from '@tarn/shared/addressPart'
import type { PhoneSystemServices } from '../adapter/computerClient'
import type { Pairing } from '../pairing/pairedComputerRecords'
import { computerWebOrigin, createAuthorizationHeaders, type UriSource } from './computerUrls'
import { isVideoJob, type MediaJob } from './mediaGenerationShapes'

export interface MediaClient {
  /** Without a trailing slash. */
  readonly origin: string
  readonly bearer: string
  readonly phone: Pick<PhoneSystemServices, 'clock' | 'fetch' | 'newId'>
}

/** Returns null if no computer is paired, because there are no pictures without a computer. */
export function mediaClientFromPairing(
  pairing: Pairing | null,
  phone: MediaClient['phone'],
): MediaClient | null {
  if (!pairing?.identity.origin || !pairing.identity.bearer) return null
  return { origin: computerWebOrigin(pairing.identity), bearer: pairing.identity.bearer, phone }
}

export function mediaAuthHeaders(client: MediaClient): Readonly<Record<string, string>> {
  return createAuthorizationHeaders(client)
}

const MEDIA_ASSETS_PATH = '/api/tarn/media/assets'

export function mediaAssetPath(jobId: string, resultIndex = 0): string {
  return `${MEDIA_ASSETS_PATH}/${addressPart(jobId)}/${validResultIndex(resultIndex)}`
}

export function mediaAssetUrl({ origin }: MediaClient, jobId: string, resultIndex = 0): string {
  return origin + mediaAssetPath(jobId, resultIndex)
}

function validResultIndex(index: number): number {
  return Number.isInteger(index) && index > 0 ? index : 0
}

/** Returns an address that displays a result of the job, or an empty text if the job has no such result. */
export function mediaJobPreviewUrl(client: MediaClient, job: MediaJob, resultIndex = 0): string {
  const isVideo = isVideoJob(job)
  const asset = job.assets?.find(
    each => each.index === resultIndex && each.kind === (isVideo ? 'video' : 'image'),
  )
  if (!asset) return (isVideo && job.videoUrls?.[resultIndex]) || job.imageUrls[resultIndex] || ''
  if (asset.downloadPath.startsWith('/')) return client.origin + asset.downloadPath
  return mediaAssetUrl(client, job.jobId, asset.index)
}

/**
 * Returns the source for an address from the media service. The credential is sent to any path on the paired computer,
 * so all other addresses must go through `authorizeUriIfComputerFile`.
 */
export function authorizeMediaServiceUri(client: MediaClient | null, uri: string): UriSource {
  const isOwn = client && uri.startsWith(`${client.origin}/`)
  return { uri, headers: isOwn ? mediaAuthHeaders(client) : {} }
}
