// The way to the computer's media service, which answers over HTTP beside the link, and where its files lie.
import { addressPart } from '@tarn/shared/addressPart'
import type { PhoneFacilities } from '../adapter/computer'
import type { Pairing } from '../pairing/records'
import { computerOrigin, credentialHeaders, type UriSource } from './computerAddresses'
import { isVideoJob, type MediaJob } from './jobs'

export interface MediaClient {
  /** Without a slash at its end. */
  readonly origin: string
  readonly bearer: string
  readonly phone: Pick<PhoneFacilities, 'clock' | 'fetch' | 'newId'>
}

/** Null without a computer: there are no pictures then. */
export function mediaClientFromPairing(
  pairing: Pairing | null,
  phone: MediaClient['phone'],
): MediaClient | null {
  if (!pairing?.identity.origin || !pairing.identity.bearer) return null
  return { origin: computerOrigin(pairing.identity), bearer: pairing.identity.bearer, phone }
}

export function mediaAuthHeaders(client: MediaClient): Readonly<Record<string, string>> {
  return credentialHeaders(client)
}

const MEDIA_ASSETS_PATH = '/api/tarn/media/assets'

export function mediaAssetPath(jobId: string, index = 0): string {
  return `${MEDIA_ASSETS_PATH}/${addressPart(jobId)}/${placeAmongResults(index)}`
}

export function mediaAssetUrl({ origin }: MediaClient, jobId: string, index = 0): string {
  return origin + mediaAssetPath(jobId, index)
}

function placeAmongResults(index: number): number {
  return Number.isInteger(index) && index > 0 ? index : 0
}

/** Where a result of the job can be shown from; empty when it has none. */
export function mediaJobPreviewUrl(client: MediaClient, job: MediaJob, index = 0): string {
  const isVideo = isVideoJob(job)
  const asset = job.assets?.find(each => each.index === index && each.kind === (isVideo ? 'video' : 'image'))
  if (!asset) return (isVideo && job.videoUrls?.[index]) || job.imageUrls[index] || ''
  if (asset.downloadPath.startsWith('/')) return client.origin + asset.downloadPath
  return mediaAssetUrl(client, job.jobId, asset.index)
}

/**
 * For an address that the media service gave: the credential goes along to any place of the computer, and to no
 * other host. Addresses from elsewhere go through `sourceAt`.
 */
export function mediaSourceAt(client: MediaClient | null, uri: string): UriSource {
  const isOwn = client && uri.startsWith(`${client.origin}/`)
  return { uri, headers: isOwn ? mediaAuthHeaders(client) : {} }
}
