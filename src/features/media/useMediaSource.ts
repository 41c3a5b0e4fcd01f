// Hooks that load files from the computer. A cached file is available at the first render, so that images don't flicker
// when a row scrolls back into view.
import { createContext, use, useEffect, useSyncExternalStore } from 'react'
import {
  type DisposableMediaSource,
  downloadedMediaCache,
  mediaCacheKey,
  mediaUriCacheKey,
  remoteMediaSourceCache,
  resolveDisplayMediaSource,
} from '@/features/connection/mediaCaches'
import { useConnectionStore, useIsComputerConnected } from '@/features/connection/useConnection'
import { useRetryDownloadOnReconnect } from '@/features/connection/useRetryOnReconnect'
import { isOnComputerDisk, type MediaRef } from '@/tarn/files/mediaRef'
import { isReportedByComputer } from '@/tarn/link/requestErrors'
import type { UriSource } from '@/tarn/media/computerUrls'
import type { CachedResult, ResponseCache } from '@/tarn/media/responseCache'
import { useStableCallback } from '@/ui/useStableCallback'

/**
 * Identifies the occasion on which a file is shown, such as a turn of a chat. A file is loaded again for each new key,
 * because files on the computer may change.
 */
export const FileReloadKeyContext = createContext('')

/** Returns `reloadKey` for files on the computer's disk, which may change, and an empty key for all others. */
export const reloadKeyIfFileCanChange = (ref: MediaRef | null, reloadKey: string) =>
  ref && isOnComputerDisk(ref) ? reloadKey : ''

export interface MediaSourceState {
  /** Cache key of the file; empty if there is nothing to load. */
  key: string
  /** Null until the source has loaded, and after a failure. */
  source: UriSource | null
  error: string | null
}

/**
 * Returns the source of a file: a copy on the phone with `asLocalCopy`, otherwise its URL on the computer. An increased
 * `reloadCount` requests it again. While `isWanted` is false, only a cached source is returned.
 */
export function useMediaSource(
  ref: MediaRef | null,
  reloadCount = 0,
  asLocalCopy = false,
  isWanted = true,
): MediaSourceState {
  const { command, deviceKey } = usePairedComputer()
  const key = ref ? mediaCacheKey(deviceKey, ref) : ''
  const requestSource = async () => command('media.source', { ref: ref as MediaRef })
  // Each copy needs a new URL, because an earlier one may contain an access token that is no longer valid.
  const requestLocalCopy = async () => resolveDisplayMediaSource(await requestSource(), key)
  const reloadKey = reloadKeyIfFileCanChange(ref, use(FileReloadKeyContext))
  return useCachedSource(
    asLocalCopy ? downloadedMediaCache : remoteMediaSourceCache,
    isWanted,
    key,
    reloadCount,
    asLocalCopy ? requestLocalCopy : requestSource,
    reloadKey,
  )
}

/** Like `useMediaSource` with `asLocalCopy`, but for a URL that the caller already has. */
export function useResolvedUriSource(
  source: UriSource | null,
  reloadCount = 0,
  isWanted = true,
): MediaSourceState {
  const { deviceKey } = usePairedComputer()
  const key = source?.uri ? mediaUriCacheKey(deviceKey, source.uri) : ''
  return useCachedSource(downloadedMediaCache, isWanted, key, reloadCount, () =>
    resolveDisplayMediaSource(source as UriSource, key),
  )
}

/**
 * Returns the key of the pairing and the function that sends commands to the computer. Unlike `useConnection`, this
 * hook doesn't rerender when the computer's lists change.
 */
export function usePairedComputer() {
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
  reloadKey = '',
): MediaSourceState {
  const result = useCachedResult(cache, isWanted, key, reloadCount, load, reloadKey)
  if (!result) return { key, source: null, error: null }
  if ('value' in result) return { key, source: result.value, error: null }
  const { failure } = result
  return { key, source: null, error: failure instanceof Error ? failure.message : String(failure) }
}

/** Returns null until a response has arrived. If `key` is empty, nothing is requested. */
function useCachedResult<Value>(
  cache: ResponseCache<Value>,
  isWanted: boolean,
  key: string,
  reloadCount: number,
  load: () => Promise<Value>,
  reloadKey: string,
): CachedResult<Value> | null {
  const read = () => (key ? cache.getCachedResult(key) : null)
  const result = useSyncExternalStore(cache.subscribe, read, read)
  const latestLoad = useStableCallback(load)
  useEffect(() => {
    if (!key || !isWanted) return
    if (reloadCount > 0) cache.delete(key)
    return cache.loadAndRetain(key, latestLoad, reloadKey)
  }, [cache, isWanted, key, reloadCount, latestLoad, reloadKey])
  const failed = isWanted && result !== null && 'failure' in result
  const isRefused = failed && isReportedByComputer(result.failure)
  useRetryDownloadOnReconnect(failed, () => cache.getOrLoad(key, latestLoad).catch(() => {}), isRefused)
  // If the computer was offline, an old version may still be shown. Request the newer one when the computer is back.
  const connected = useIsComputerConnected()
  const mayBeOutdated = isWanted && reloadKey !== '' && result !== null && 'value' in result
  useEffect(() => {
    if (connected && mayBeOutdated) return cache.loadAndRetain(key, latestLoad, reloadKey)
  }, [cache, connected, mayBeOutdated, key, latestLoad, reloadKey])
  return result
}
