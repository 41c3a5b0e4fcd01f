// What the phone has fetched of the computer's pictures and files, for as long as the app runs. The credential is
// no part of any key: keys name the pairing.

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
  /** Frees what lies behind the address. */
  readonly dispose?: Stop
}

/** Where files lie on the computer. */
export const remoteMediaUrlCache = new ResponseCache<DisposableMediaSource>(MEDIA_SOURCE_CACHE_LIMIT)

/** Pictures on the phone itself. */
export const downloadedMediaCache = new ResponseCache<DisposableMediaSource>(
  DISK_MEDIA_CACHE_LIMIT,
  ({ dispose }) => dispose?.(),
)

// Nothing of the computer shall lie on the phone any longer.
pairingEndListeners.subscribe(() => {
  remoteMediaUrlCache.clear()
  downloadedMediaCache.clear()
})

export function mediaCacheKey(pairingKey: string, ref: MediaRef): string {
  return `${pairingKey}\n${JSON.stringify(ref)}`
}

export function mediaUriCacheKey(pairingKey: string, uri: string): string {
  return `${pairingKey}\ndirect\n${uri}`
}

let copyCount = 0

/** The source as a view can show it: a file on the phone, wherever it was. One that changed is another file. */
export async function resolveDisplayMediaSource(
  source: UriSource,
  key: string,
): Promise<DisposableMediaSource> {
  if (!/^https?:\/\//i.test(source.uri)) return source
  const uri = await mediaFileDownloader.downloadCopy(
    hashCacheKey(`${key}\n${source.uri}\n${++copyCount}`),
    source,
  )
  if (!uri) throw new UserFacingError(t("This file can't be loaded from your computer."))
  return { uri, headers: {}, dispose: () => mediaFileDownloader.deleteCopy(uri) }
}
