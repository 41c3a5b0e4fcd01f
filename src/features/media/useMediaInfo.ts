// The size and type of a file on the computer, where they are not known already.
import { useEffect, useSyncExternalStore } from 'react'
import { fileKind, fileViewer } from '@/tarn/files/kinds'
import type { MediaFile } from '@/tarn/files/mediaRef'
import { SharedAnswers } from '@/tarn/media/sharedAnswers'
import type { MediaInfo } from '@/tarn/methods/media'
import { mediaKey } from './mediaCaches'
import { useAnswer, useAsker } from './useMediaSource'

const infos = new SharedAnswers<MediaInfo>(1000)

/** Null until the computer has told, and when it can't. */
export function useMediaInfo({ ref, size, mimeType }: Omit<MediaFile, 'id' | 'name'>): MediaInfo | null {
  const { command, deviceKey } = useAsker()
  const isKnown = size !== undefined
  const answer = useAnswer(infos, isKnown ? '' : mediaKey(deviceKey, ref), 0, () =>
    command('media.info', { ref }),
  )
  if (isKnown) return { size, ...(mimeType && { mimeType }) }
  return answer && 'value' in answer ? answer.value : null
}

/**
 * Without those that are no longer on the computer: agents name files that they delete again. Texts stay, as their names
 * tell something by themselves.
 */
export function useFilesThere<File extends MediaFile>(files: readonly File[]): readonly File[] {
  const { command, deviceKey } = useAsker()
  const doubtful = files.filter(isDoubtful).map(({ ref }) => JSON.stringify(ref))
  const asked = doubtful.join('\n')
  useEffect(() => {
    const stops = asked.split('\n').map(text => {
      if (!text) return () => {}
      const ref: MediaFile['ref'] = JSON.parse(text)
      return infos.view(mediaKey(deviceKey, ref), () => command('media.info', { ref }))
    })
    return () => {
      for (const stop of stops) stop()
    }
  }, [asked, command, deviceKey])
  const isGone = ({ ref }: File) => {
    const answer = infos.answer(mediaKey(deviceKey, ref))
    return answer !== null && 'value' in answer && answer.value.missing === true
  }
  const read = () => files.map(file => (isDoubtful(file) && isGone(file) ? '-' : '+')).join('')
  const marks = useSyncExternalStore(infos.subscribe, read, read)
  return files.filter((_, i) => marks[i] === '+')
}

const isDoubtful = ({ name, mimeType, size, ref }: MediaFile) =>
  size === undefined && 'path' in ref && fileViewer(fileKind(name, mimeType)) !== 'code'
