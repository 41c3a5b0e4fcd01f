// Whether there is a picture to paste.
import { useEffect, useState } from 'react'
import { onAppStateChange } from '@/platform/appState'
import { clipboard } from '@/platform/clipboard'

/** Tells now and whenever it may have changed. */
export function watchClipboardImage(tell: (hasImage: boolean) => void): () => void {
  let isOver = false
  const look = async () => {
    const hasImage = await clipboard.hasPicture().catch(() => false)
    if (!isOver) tell(hasImage)
  }
  look()
  const stops = [
    clipboard.onChange(kinds => tell(kinds.includes('image'))),
    onAppStateChange(state => {
      if (state === 'active') look()
    }),
  ]
  return () => {
    isOver = true
    for (const stop of stops) stop()
  }
}

export function useClipboardImage(): boolean {
  const [hasImage, setHasImage] = useState(false)
  useEffect(() => watchClipboardImage(setHasImage), [])
  return hasImage
}
