// Types for internal modules of React Native, which have no public declarations.
// biome-ignore lint/suspicious/noReactNativeDeepImports: see useForwardRemovedViewTouches.ts
declare module 'react-native/react-private-interface' {
  import type { ComponentRef } from 'react'
  import type { GestureResponderEvent, View } from 'react-native'

  type Touch = object
  export const RawEventEmitter: {
    addListener(name: string, listener: (event: { nativeEvent: Touch }) => void): { remove(): void }
  }
  type Node = object
  export function getInternalInstanceHandleFromPublicInstance(view: GestureResponderEvent['target']): object
  export const fabricUIManager: {
    /** Calls `callback` synchronously, with null if there is no view. */
    findNodeAtPoint(within: Node, x: number, y: number, callback: (found: object | null) => void): void
  }
  export function dispatchNativeEvent(target: ComponentRef<typeof View>, name: string, touch: Touch): void
}

/** See libraries/animated.ts. */
declare module 'react-native-web/dist/vendor/react-native/Animated/*' {
  const part: object
  export default part
}
