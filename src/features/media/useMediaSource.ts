// How views get at the files of the computer. What is known is there at once, so that a row that comes back into
// view shows its pictures without a gap.
import { createContext, use, useEffect, useSyncExternalStore } from 'react'
import {
  type DisposableMediaSource,
  downloadedMediaCache,
  mediaCacheKey,
  mediaUriCacheKey,
  remoteMediaUrlCache,
  resolveDisplayMediaSource,
} from '@/features/connection/mediaCaches'
import { useConnectionStore, useIsComputerConnected } from '@/features/connection/useConnection'
import { useRetryOnReconnect } from '@/features/connection/useRetryOnReconnect'
import { isOnComputerDisk, type MediaRef } from '@/tarn/files/mediaRef'
import type { UriSource } from '@/tarn/media/computerUrls'
import type { CachedResult, ResponseCache } from '@/tarn/media/responseCache'
import { useStableCallback } from '@/ui/useStableCallback'

/** What names the files that are shown: a turn of a chat, the opening of a viewer, or when a list says they changed. */
export const FileMentionIdContext = createContext('')

/** Empty for what never changes. */
export const mentionIdForChangeableFile = (ref: MediaRef | null, mentionId: string) =>
  ref && isOnComputerDisk(ref) ? mentionId : ''

export interface MediaSourceState {
  /** Empty when nothing is asked for. */
  key: string
  /** Null until it is known, and after a failure. */
  source: UriSource | null
  error: string | null
}

/**
 * `reloadCount` asks the computer again each time it grows. With `asLocalCopy` the source is a copy on the phone, and without
 * it the computer's own address, for players and web views. Until it is wanted, only what is known is told.
 */
export function useMediaSource(
  ref: MediaRef | null,
  reloadCount = 0,
  asLocalCopy = false,
  isWanted = true,
): MediaSourceState {
  const { command, deviceKey } = useMediaConnection()
  const key = ref ? mediaCacheKey(deviceKey, ref) : ''
  const requestSource = async () => command('media.source', { ref: ref as MediaRef })
  const requestLocalCopy = async () => {
    // The address may hold a grant that has run out.
    if (reloadCount > 0 || downloadedMediaCache.getCachedResult(key)) remoteMediaUrlCache.delete(key)
    return resolveDisplayMediaSource(await remoteMediaUrlCache.getOrLoad(key, requestSource), key)
  }
  const mentionId = mentionIdForChangeableFile(ref, use(FileMentionIdContext))
  return useCachedSource(
    asLocalCopy ? downloadedMediaCache : remoteMediaUrlCache,
    isWanted,
    key,
    reloadCount,
    asLocalCopy ? requestLocalCopy : requestSource,
    mentionId,
  )
}

/** For an address that the caller has; a copy of it on the phone is shown. */
export function useResolvedUriSource(
  source: UriSource | null,
  reloadCount = 0,
  isWanted = true,
): MediaSourceState {
  const { deviceKey } = useMediaConnection()
  const key = source?.uri ? mediaUriCacheKey(deviceKey, source.uri) : ''
  return useCachedSource(downloadedMediaCache, isWanted, key, reloadCount, () =>
    resolveDisplayMediaSource(source as UriSource, key),
  )
}

/** The pairing is all that matters here of a connection that changes with every catalog. */
export function useMediaConnection() {
  const { subscribe, value } = useConnectionStore()
  const read = () => value().deviceKey
  return { deviceKey: useSyncExternalStore(subscribe, read, read), command: value().command }
}

function useCachedSource(
  cache: ResponseCache<DisposableMediaSource>,
  isWanted: boolean,
  key: string,
  reloadCount: number,
  load: () => Promise<DisposableMediaSource>,
  mentionId = '',
): MediaSourceState {
  const result = useCachedResult(cache, isWanted, key, reloadCount, load, mentionId)
  if (!result) return { key, source: null, error: null }
  if ('value' in result) return { key, source: result.value, error: null }
  const { failure } = result
  return { key, source: null, error: failure instanceof Error ? failure.message : String(failure) }
}

/** Null while it is not known. An empty key asks for nothing. */
function useCachedResult<Value>(
  cache: ResponseCache<Value>,
  isWanted: boolean,
  key: string,
  reloadCount: number,
  load: () => Promise<Value>,
  mentionId: string,
): CachedResult<Value> | null {
  const read = () => (key ? cache.getCachedResult(key) : null)
  const result = useSyncExternalStore(cache.subscribe, read, read)
  const latestLoad = useStableCallback(load)
  useEffect(() => {
    if (!key || !isWanted) return
    if (reloadCount > 0) cache.delete(key)
    return cache.loadWhileViewed(key, latestLoad, mentionId)
  }, [cache, isWanted, key, reloadCount, latestLoad, mentionId])
  const failed = isWanted && result !== null && 'failure' in result
  useRetryOnReconnect(failed, () => cache.getOrLoad(key, latestLoad).catch(() => {}))
  // The old one stays where a newer one couldn't be had for want of the computer: it is asked for once that is back.
  const connected = useIsComputerConnected()
  const mayBeOutdated = isWanted && mentionId !== '' && result !== null && 'value' in result
  useEffect(() => {
    if (connected && mayBeOutdated) return cache.loadWhileViewed(key, latestLoad, mentionId)
  }, [cache, connected, mayBeOutdated, key, latestLoad, mentionId])
  return result
}
