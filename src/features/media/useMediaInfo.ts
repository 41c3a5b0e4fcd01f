// The size and type of a file on the computer, where they are not known already.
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
