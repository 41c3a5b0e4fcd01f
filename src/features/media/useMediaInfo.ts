// Requests the size and type of files on the computer if they aren't known yet.
import { use, useEffect, useSyncExternalStore } from 'react'
import { mediaCacheKey } from '@/features/connection/mediaCaches'
import { pairingEndListeners } from '@/features/connection/pairingEndListeners'
import { useIsComputerConnected } from '@/features/connection/useConnection'
import { fileKind, fileViewer } from '@/tarn/files/fileKind'
import type { MediaFile, MediaRef } from '@/tarn/files/mediaRef'
import { type CachedResult, ResponseCache } from '@/tarn/media/responseCache'
import type { MediaInfo } from '@/tarn/methods/mediaFileMethods'
import { FileReloadKeyContext, reloadKeyIfFileCanChange, usePairedComputer } from './useMediaSource'

const infoCache = new ResponseCache<MediaInfo>(1000)
pairingEndListeners.subscribe(() => infoCache.clear())

/** Null until the computer has responded, and if the request has failed. */
export function useMediaInfo({ ref, size, mimeType }: Omit<MediaFile, 'id' | 'name'>): MediaInfo | null {
  const isKnown = size !== undefined
  const resultFor = useMediaInfos(isKnown ? [] : [ref])
  const read = () => (isKnown ? null : resultFor(ref))
  const result = useSyncExternalStore(infoCache.subscribe, read, read)
  if (isKnown) return { size, ...(mimeType && { mimeType }) }
  return result && 'value' in result ? result.value : null
}

/**
 * Removes files that no longer exist on the computer. Text files always stay, because the computer doesn't report
 * whether they exist.
 */
export function useExistingFiles<File extends MediaFile>(files: readonly File[]): readonly File[] {
  const resultFor = useMediaInfos(files.filter(mayBeMissing).map(({ ref }) => ref))
  const isMissing = ({ ref }: File) => {
    const result = resultFor(ref)
    return result !== null && 'value' in result && result.value.missing === true
  }
  const read = () => files.map(file => (mayBeMissing(file) && isMissing(file) ? '-' : '+')).join('')
  const marks = useSyncExternalStore(infoCache.subscribe, read, read)
  return files.filter((_, i) => marks[i] === '+')
}

const mayBeMissing = ({ name, mimeType, size, ref }: MediaFile) =>
  size === undefined && 'path' in ref && fileViewer(fileKind(name, mimeType)) !== 'code'

function useMediaInfos(refs: readonly MediaRef[]) {
  const { command } = usePairedComputer()
  return useCachedResults(infoCache, refs, ref => command('media.info', { ref }))
}

/**
 * Requests a value for each reference, and returns a function that reads the cached results. Null means that nothing
 * was found, so such values are requested again.
 */
export function useCachedResults<Ref extends MediaRef, Value>(
  cache: ResponseCache<Value>,
  refs: readonly Ref[],
  load: (ref: Ref, key: string) => Promise<Value>,
): (ref: Ref) => CachedResult<Value> | null {
  const { command, deviceKey } = usePairedComputer()
  const reloadKey = use(FileReloadKeyContext)
  const connected = useIsComputerConnected()
  const refLines = refs.map(ref => JSON.stringify(ref)).join('\n')
  // biome-ignore lint/correctness/useExhaustiveDependencies: a chat may be rendered before the computer is connected, and what failed until then is requested again
  useEffect(() => {
    if (!refLines) return
    const stops = refLines.split('\n').map(text => {
      const ref: Ref = JSON.parse(text)
      const key = mediaCacheKey(deviceKey, ref)
      const cached = cache.getCachedResult(key)
      const retryId = cached && 'value' in cached && cached.value === null ? ` ${Date.now()}` : ''
      return cache.loadAndRetain(
        key,
        () => load(ref, key),
        reloadKeyIfFileCanChange(ref, reloadKey + retryId),
      )
    })
    return () => {
      for (const stop of stops) stop()
    }
  }, [cache, refLines, command, deviceKey, connected, reloadKey])
  return ref => cache.getCachedResult(mediaCacheKey(deviceKey, ref))
}
