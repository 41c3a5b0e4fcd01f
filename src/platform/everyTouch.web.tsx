// The browser's twin. It makes a click of a touch when that ends, however long ago it began. Fingers within a frame are
// the frame's own.
import { useEffect } from 'react'
import { View } from 'react-native'
import type { EveryTouchProps } from './everyTouch'

export type { EveryTouchProps }

export function EveryTouch({ onTouch, ...view }: EveryTouchProps) {
  useEffect(() => {
    const heard = new AbortController()
    const told = { capture: true, signal: heard.signal }
    window.addEventListener('pointerdown', () => onTouch(true), told)
    for (const end of ['pointerup', 'pointercancel']) window.addEventListener(end, () => onTouch(false), told)
    return () => heard.abort()
  }, [onTouch])
  return <View {...view} />
}
