// Works around a problem in React Native: if a touched view is removed, such as the "Send" button, the end of the touch
// is never reported. The user's next tap would then be ignored.
import { type ComponentRef, type RefObject, useEffect, useRef } from 'react'
import type { View } from 'react-native'
// biome-ignore lint/suspicious/noReactNativeDeepImports: there is no public API for these events
import { dispatchNativeEvent, RawEventEmitter } from 'react-native/react-private-interface'

const TOUCH_EVENTS = ['topTouchStart', 'topTouchMove', 'topTouchEnd', 'topTouchCancel']

/** Sends the touch events of removed views to the root of the app. Returns props for the root. */
export function useForwardRemovedViewTouches(root: RefObject<ComponentRef<typeof View> | null>) {
  /** Sends the current touch event to the root. Null if React Native has delivered the event itself. */
  const pendingTouch = useRef<(() => void) | null>(null)
  useEffect(() => {
    const redirectPending = () => {
      const sendPendingTouch = pendingTouch.current
      pendingTouch.current = null
      sendPendingTouch?.()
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
