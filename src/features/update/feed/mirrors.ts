// Where the feed lies, and whose signature it must carry there.
import { type SourceOrder, tarnDownloadSourceUrls } from '@tarn/shared/tarnDownloadSources'
import { TARN_UPDATE_MANIFEST_PUBLIC_KEY } from './release'

const TARN_MOBILE_UPDATE_FEED_PATH = 'mobile/'

export interface UpdateMirrorConfig {
  readonly feedUrl: string
  /** In SPKI form, as base64. */
  readonly manifestPublicKey: string
  /** With one, the manifest must be signed by this key too. */
  readonly manifestPqcPublicKey?: string
}

export const tarnMobileUpdateMirrorBases = (mirrorOrder: SourceOrder): string[] =>
  tarnDownloadSourceUrls(mirrorOrder, TARN_MOBILE_UPDATE_FEED_PATH)

export const tarnMobileUpdateMirrorConfigs = (mirrorOrder: SourceOrder): readonly UpdateMirrorConfig[] =>
  tarnMobileUpdateMirrorBases(mirrorOrder).map(feedUrl => ({
    feedUrl,
    manifestPublicKey: TARN_UPDATE_MANIFEST_PUBLIC_KEY,
  }))
