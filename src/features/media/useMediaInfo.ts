// The size and type of a file on the computer, where they are not known already.
import { use, useEffect, useSyncExternalStore } from 'react'
import { mediaKey } from '@/features/connection/mediaCaches'
import { pairingEnd } from '@/features/connection/pairingEnd'
import { useConnected } from '@/features/connection/useConnection'
import { fileKind, fileViewer } from '@/tarn/files/kinds'
import type { MediaFile, MediaRef } from '@/tarn/files/mediaRef'
import { type Answer, SharedAnswers } from '@/tarn/media/sharedAnswers'
import type { MediaInfo } from '@/tarn/methods/media'
import { NamedBy, nameFor, useAsker } from './useMediaSource'

const infos = new SharedAnswers<MediaInfo>(1000)
pairingEnd.subscribe(() => infos.forgetAll())

/** Null until the computer has told, and when it can't. */
export function useMediaInfo({ ref, size, mimeType }: Omit<MediaFile, 'id' | 'name'>): MediaInfo | null {
  const isKnown = size !== undefined
  const answerTo = useInfos(isKnown ? [] : [ref])
  const read = () => (isKnown ? null : answerTo(ref))
  const answer = useSyncExternalStore(infos.subscribe, read, read)
  if (isKnown) return { size, ...(mimeType && { mimeType }) }
  return answer && 'value' in answer ? answer.value : null
}

/** Without those that are no longer on the computer: agents name files that they delete again. Of texts it doesn't tell. */
export function useFilesThere<File extends MediaFile>(files: readonly File[]): readonly File[] {
  const answerTo = useInfos(files.filter(isDoubtful).map(({ ref }) => ref))
  const isGone = ({ ref }: File) => {
    const answer = answerTo(ref)
    return answer !== null && 'value' in answer && answer.value.missing === true
  }
  const read = () => files.map(file => (isDoubtful(file) && isGone(file) ? '-' : '+')).join('')
  const marks = useSyncExternalStore(infos.subscribe, read, read)
  return files.filter((_, i) => marks[i] === '+')
}

const isDoubtful = ({ name, mimeType, size, ref }: MediaFile) =>
  size === undefined && 'path' in ref && fileViewer(fileKind(name, mimeType)) !== 'code'

function useInfos(refs: readonly MediaRef[]) {
  const { command } = useAsker()
  return useAnswers(infos, refs, ref => command('media.info', { ref }))
}

/** Asks for all of them, and gives what is known of each. Null, where there was nothing, is asked for again. */
export function useAnswers<Ref extends MediaRef, Value>(
  cache: SharedAnswers<Value>,
  refs: readonly Ref[],
  ask: (ref: Ref, key: string) => Promise<Value>,
): (ref: Ref) => Answer<Value> | null {
  const { command, deviceKey } = useAsker()
  const namedBy = use(NamedBy)
  const connected = useConnected()
  const asked = refs.map(ref => JSON.stringify(ref)).join('\n')
  // biome-ignore lint/correctness/useExhaustiveDependencies: a chat is drawn before there is a way to the computer, and what failed for want of it is asked again
  useEffect(() => {
    if (!asked) return
    const stops = asked.split('\n').map(text => {
      const ref: Ref = JSON.parse(text)
      const key = mediaKey(deviceKey, ref)
      const known = cache.answer(key)
      const again = known && 'value' in known && known.value === null ? ` ${Date.now()}` : ''
      return cache.view(key, () => ask(ref, key), nameFor(ref, namedBy + again))
    })
    return () => {
      for (const stop of stops) stop()
    }
  }, [cache, asked, command, deviceKey, connected, namedBy])
  return ref => cache.answer(mediaKey(deviceKey, ref))
}
