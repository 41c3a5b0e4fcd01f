// The mirrors of the update feed, and the key with which each must be signed.
import { type SourceOrder, tarnDownloadSourceUrls } from '@tarn/shared/tarnDownloadSources'
import { TARN_UPDATE_MANIFEST_PUBLIC_KEY } from './releaseConfig'

const TARN_MOBILE_UPDATE_FEED_PATH = 'mobile/'

export interface UpdateMirrorConfig {
  readonly feedUrl: string
  /** Base64 of the key in SPKI format. */
  readonly manifestPublicKey: string
  /** A post-quantum key (ML-DSA-65). If set, the manifest must also be signed with this key. */
  readonly manifestPqcPublicKey?: string
}

export const tarnMobileUpdateMirrorBases = (mirrorOrder: SourceOrder): string[] =>
  tarnDownloadSourceUrls(mirrorOrder, TARN_MOBILE_UPDATE_FEED_PATH)

export const tarnMobileUpdateMirrorConfigs = (mirrorOrder: SourceOrder): readonly UpdateMirrorConfig[] =>
  tarnMobileUpdateMirrorBases(mirrorOrder).map(feedUrl => ({
    feedUrl,
    manifestPublicKey: TARN_UPDATE_MANIFEST_PUBLIC_KEY,
  }))
