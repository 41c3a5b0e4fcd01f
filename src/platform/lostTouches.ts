// React Native drops what a finger does once the view that it touched is gone, as "Send" is when it was touched. Whatever
// was pressed then goes on waiting for the finger to leave, and keeps the user's next tap from what that meets.
import { type ComponentRef, type RefObject, useEffect, useRef } from 'react'
import type { View } from 'react-native'
// biome-ignore lint/suspicious/noReactNativeDeepImports: nothing public tells of such touches
import { dispatchNativeEvent, RawEventEmitter } from 'react-native/react-private-interface'

const TOUCH_EVENTS = ['topTouchStart', 'topTouchMove', 'topTouchEnd', 'topTouchCancel']

/** Tells the root of the app in place of views that are gone. */
export function useRedirectRemovedViewTouches(root: RefObject<ComponentRef<typeof View> | null>) {
  /** Of the touch that React Native is just telling its view about. */
  const pendingTouch = useRef<(() => void) | null>(null)
  useEffect(() => {
    const redirectPending = () => {
      const lost = pendingTouch.current
      pendingTouch.current = null
      lost?.()
    }
    const subscriptions = TOUCH_EVENTS.map(kind =>
      RawEventEmitter.addListener(kind, ({ nativeEvent }) => {
        redirectPending()
        pendingTouch.current = () => root.current && dispatchNativeEvent(root.current, kind, nativeEvent)
        queueMicrotask(redirectPending)
      }),
    )
    return () => {
      for (const each of subscriptions) each.remove()
    }
  }, [root])
  const markDelivered = () => {
    pendingTouch.current = null
  }
  return {
    onTouchStartCapture: markDelivered,
    onTouchMoveCapture: markDelivered,
    onTouchEndCapture: markDelivered,
    onTouchCancelCapture: markDelivered,
  }
}
