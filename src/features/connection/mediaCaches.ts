// Caches for the computer's pictures and files, kept while the app runs. Their keys identify the pairing, but never
// contain its credential.

import { t } from '@/i18n'
import { UserFacingError } from '@/i18n/failures/userFacingError'
import { mediaFileDownloader } from '@/platform/mediaFiles'
import type { Stop } from '@/tarn/clock'
import type { MediaRef } from '@/tarn/files/mediaRef'
import type { UriSource } from '@/tarn/media/computerUrls'
import { hashCacheKey } from '@/tarn/media/hashCacheKey'
import { ResponseCache } from '@/tarn/media/responseCache'
import { pairingEndListeners } from './pairingEndListeners'

export const MEDIA_SOURCE_CACHE_LIMIT = 120
export const DISK_MEDIA_CACHE_LIMIT = 80

export interface DisposableMediaSource extends UriSource {
  /** Deletes the file behind `uri`. */
  readonly dispose?: Stop
}

/** URLs of files on the computer. */
export const remoteMediaSourceCache = new ResponseCache<DisposableMediaSource>(MEDIA_SOURCE_CACHE_LIMIT)

/** Copies of the computer's files that are stored on the phone. */
export const downloadedMediaCache = new ResponseCache<DisposableMediaSource>(
  DISK_MEDIA_CACHE_LIMIT,
  ({ dispose }) => dispose?.(),
)

// After the pairing has ended, no files of the computer may remain on the phone.
pairingEndListeners.subscribe(() => {
  remoteMediaSourceCache.clear()
  downloadedMediaCache.clear()
})

export function mediaCacheKey(pairingKey: string, ref: MediaRef): string {
  return `${pairingKey}\n${JSON.stringify(ref)}`
}

export function mediaUriCacheKey(pairingKey: string, uri: string): string {
  return `${pairingKey}\ndirect\n${uri}`
}

let copyCount = 0

/**
 * Returns a source that views can display. A remote file is first copied to the phone; other sources stay as they are.
 * Each copy gets a new name, so that a changed picture isn't mistaken for the old one.
 */
export async function resolveDisplayMediaSource(
  source: UriSource,
  key: string,
): Promise<DisposableMediaSource> {
  if (!/^https?:\/\//i.test(source.uri)) return source
  const cached = downloadedMediaCache.getCachedResult(key)
  const previous = cached && 'value' in cached ? cached.value : null
  const uri = await mediaFileDownloader.downloadCopy(
    hashCacheKey(`${key}\n${source.uri}\n${++copyCount}`),
    source,
    previous?.uri,
  )
  if (previous && uri === previous.uri) return previous
  if (!uri) throw new UserFacingError(t("This file can't be loaded from your computer."))
  return { uri, headers: {}, dispose: () => mediaFileDownloader.deleteCopy(uri) }
}
