// What the phone has fetched of the computer's pictures and files, for as long as the app runs. The credential is
// no part of any key: keys name the pairing.

import { t } from '@/i18n'
import { OwnFailure } from '@/i18n/failures/ownFailure'
import { mediaFiles } from '@/platform/mediaFiles'
import type { Stop } from '@/tarn/clock'
import type { MediaRef } from '@/tarn/files/mediaRef'
import type { UriSource } from '@/tarn/media/computerAddresses'
import { hashCacheKey } from '@/tarn/media/hashCacheKey'
import { SharedAnswers } from '@/tarn/media/sharedAnswers'
import { pairingEnd } from './pairingEnd'

export const MEDIA_SOURCE_CACHE_LIMIT = 120
export const DISK_MEDIA_CACHE_LIMIT = 80

export interface HeldSource extends UriSource {
  /** Frees what lies behind the address. */
  readonly letGo?: Stop
}

/** Where files lie on the computer. */
export const sources = new SharedAnswers<HeldSource>(MEDIA_SOURCE_CACHE_LIMIT)

/** Pictures on the phone itself. */
export const copies = new SharedAnswers<HeldSource>(DISK_MEDIA_CACHE_LIMIT, ({ letGo }) => letGo?.())

// Nothing of the computer shall lie on the phone any longer.
pairingEnd.subscribe(() => {
  sources.forgetAll()
  copies.forgetAll()
})

export function mediaKey(deviceKey: string, ref: MediaRef): string {
  return `${deviceKey}\n${JSON.stringify(ref)}`
}

export function directKey(deviceKey: string, uri: string): string {
  return `${deviceKey}\ndirect\n${uri}`
}

let copiesMade = 0

/** The source as a view can show it: a file on the phone, wherever it was. One that changed is another file. */
export async function resolveDisplayMediaSource(source: UriSource, key: string): Promise<HeldSource> {
  if (!/^https?:\/\//i.test(source.uri)) return source
  const uri = await mediaFiles.copy(hashCacheKey(`${key}\n${source.uri}\n${++copiesMade}`), source)
  if (!uri) throw new OwnFailure(t("This file can't be loaded from your computer."))
  return { uri, headers: {}, letGo: () => mediaFiles.drop(uri) }
}
