// How views get at the files of the computer. What is known is there at once, so that a row that comes back into
// view shows its pictures without a gap.
import { createContext, use, useEffect, useSyncExternalStore } from 'react'
import {
  copies,
  directKey,
  type HeldSource,
  mediaKey,
  resolveDisplayMediaSource,
  sources,
} from '@/features/connection/mediaCaches'
import { useConnected, useConnectionSource } from '@/features/connection/useConnection'
import { useWhenBack } from '@/features/connection/useWhenBack'
import { isOnDisk, type MediaRef } from '@/tarn/files/mediaRef'
import type { UriSource } from '@/tarn/media/computerAddresses'
import type { Answer, SharedAnswers } from '@/tarn/media/sharedAnswers'
import { useStableCallback } from '@/ui/useStableCallback'

/** What names the files that are shown: a turn of a chat, the opening of a viewer, or when a list says they changed. */
export const NamedBy = createContext('')

/** Empty for what never changes. */
export const nameFor = (ref: MediaRef | null, namedBy: string) => (ref && isOnDisk(ref) ? namedBy : '')

export interface MediaSourceState {
  /** Empty when nothing is asked for. */
  key: string
  /** Null until it is known, and after a failure. */
  source: UriSource | null
  error: string | null
}

/**
 * `reload` asks the computer again each time it grows. With `asFile` the source is a copy on the phone, and without
 * it the computer's own address, for players and web views. Until it is wanted, only what is known is told.
 */
export function useMediaSource(
  ref: MediaRef | null,
  reload = 0,
  asFile = false,
  isWanted = true,
): MediaSourceState {
  const { command, deviceKey } = useAsker()
  const key = ref ? mediaKey(deviceKey, ref) : ''
  const address = async () => command('media.source', { ref: ref as MediaRef })
  const copy = async () => {
    // The address may hold a grant that has run out.
    if (reload > 0 || copies.answer(key)) sources.forget(key)
    return resolveDisplayMediaSource(await sources.get(key, address), key)
  }
  const namedBy = nameFor(ref, use(NamedBy))
  return useShared(asFile ? copies : sources, isWanted, key, reload, asFile ? copy : address, namedBy)
}

/** For an address that the caller has; a copy of it on the phone is shown. */
export function useResolvedUriSource(
  source: UriSource | null,
  reload = 0,
  isWanted = true,
): MediaSourceState {
  const { deviceKey } = useAsker()
  const key = source?.uri ? directKey(deviceKey, source.uri) : ''
  return useShared(copies, isWanted, key, reload, () => resolveDisplayMediaSource(source as UriSource, key))
}

/** The pairing is all that matters here of a connection that changes with every catalog. */
export function useAsker() {
  const { subscribe, value } = useConnectionSource()
  const read = () => value().deviceKey
  return { deviceKey: useSyncExternalStore(subscribe, read, read), command: value().command }
}

function useShared(
  cache: SharedAnswers<HeldSource>,
  isWanted: boolean,
  key: string,
  reload: number,
  ask: () => Promise<HeldSource>,
  namedBy = '',
): MediaSourceState {
  const answer = useAnswer(cache, isWanted, key, reload, ask, namedBy)
  if (!answer) return { key, source: null, error: null }
  if ('value' in answer) return { key, source: answer.value, error: null }
  const { failure } = answer
  return { key, source: null, error: failure instanceof Error ? failure.message : String(failure) }
}

/** Null while it is not known. An empty key asks for nothing. */
function useAnswer<Value>(
  cache: SharedAnswers<Value>,
  isWanted: boolean,
  key: string,
  reload: number,
  ask: () => Promise<Value>,
  namedBy: string,
): Answer<Value> | null {
  const read = () => (key ? cache.answer(key) : null)
  const answer = useSyncExternalStore(cache.subscribe, read, read)
  const latestAsk = useStableCallback(ask)
  useEffect(() => {
    if (!key || !isWanted) return
    if (reload > 0) cache.forget(key)
    return cache.view(key, latestAsk, namedBy)
  }, [cache, isWanted, key, reload, latestAsk, namedBy])
  const failed = isWanted && answer !== null && 'failure' in answer
  useWhenBack(failed, () => cache.get(key, latestAsk).catch(() => {}))
  // The old one stays where a newer one couldn't be had for want of the computer: it is asked for once that is back.
  const connected = useConnected()
  const mayBeOld = isWanted && namedBy !== '' && answer !== null && 'value' in answer
  useEffect(() => {
    if (connected && mayBeOld) return cache.view(key, latestAsk, namedBy)
  }, [cache, connected, mayBeOld, key, latestAsk, namedBy])
  return answer
}
