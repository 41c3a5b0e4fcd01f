// React Native drops what a finger does once the view that it touched is gone, as "Send" is when it was touched. Whatever
// was pressed then goes on waiting for the finger to leave, and keeps the user's next tap from what that meets.
import { type ComponentRef, type RefObject, useEffect, useRef } from 'react'
import type { View } from 'react-native'
// biome-ignore lint/suspicious/noReactNativeDeepImports: nothing public tells of such touches
import { dispatchNativeEvent, RawEventEmitter } from 'react-native/react-private-interface'

const KINDS = ['topTouchStart', 'topTouchMove', 'topTouchEnd', 'topTouchCancel']

/** Tells the root of the app in place of views that are gone. */
export function useLostTouches(root: RefObject<ComponentRef<typeof View> | null>) {
  /** Of the touch that React Native is just telling its view about. */
  const pass = useRef<(() => void) | null>(null)
  useEffect(() => {
    const passOn = () => {
      const lost = pass.current
      pass.current = null
      lost?.()
    }
    const heard = KINDS.map(kind =>
      RawEventEmitter.addListener(kind, ({ nativeEvent }) => {
        passOn()
        pass.current = () => root.current && dispatchNativeEvent(root.current, kind, nativeEvent)
        queueMicrotask(passOn)
      }),
    )
    return () => {
      for (const each of heard) each.remove()
    }
  }, [root])
  const arrived = () => {
    pass.current = null
  }
  return {
    onTouchStartCapture: arrived,
    onTouchMoveCapture: arrived,
    onTouchEndCapture: arrived,
    onTouchCancelCapture: arrived,
  }
}
