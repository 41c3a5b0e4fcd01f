// Watches whether the clipboard contains an image that can be pasted.
import { useEffect, useState } from 'react'
import { onAppStateChange } from '@/platform/appState'
import { clipboard } from '@/platform/clipboard'

/**
 * Calls `onChange` as soon as the clipboard has been read, and again whenever it may have changed. In browsers, that is
 * when the user returns to the app.
 */
export function watchClipboardImage(onChange: (hasImage: boolean) => void): () => void {
  let isStopped = false
  const check = async () => {
    const hasImage = await clipboard.hasPicture().catch(() => false)
    if (!isStopped) onChange(hasImage)
  }
  check()
  const stops = [
    clipboard.onChange(kinds => onChange(kinds.includes('image'))),
    onAppStateChange(state => {
      if (state === 'active') check()
    }),
  ]
  return () => {
    isStopped = true
    for (const stop of stops) stop()
  }
}

export function useHasClipboardImage(): boolean {
  const [hasImage, setHasImage] = useState(false)
  useEffect(() => watchClipboardImage(setHasImage), [])
  return hasImage
}
