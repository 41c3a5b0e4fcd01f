// iOS silently ignores a modal window if another one is already open. So this version uses overlays in the app's own
// window, which don't have this limit.
import { StyleSheet, View } from 'react-native'
import { FullWindowOverlay } from 'react-native-screens'
import { PanGestureRoot } from '@/platform/pan'
import { ModalLayerProvider } from '@/ui/consent/screenVisibility'
import type { ModalWindowProps } from './ModalWindow'

export type { ModalWindowProps }

export function ModalWindow({ children, isClosing, onRequestClose }: ModalWindowProps) {
  return (
    <FullWindowOverlay>
      <PanGestureRoot style={StyleSheet.absoluteFill} pointerEvents={isClosing ? 'none' : 'auto'}>
        <View
          style={styles.fill}
          accessibilityViewIsModal
          onAccessibilityEscape={onRequestClose}
          // React passes touches on to the component that rendered the window. Without this, a tap between the rows of
          // a menu would press the row behind the menu.
          onStartShouldSetResponder={() => true}
        >
          <ModalLayerProvider isClosing={isClosing}>{children}</ModalLayerProvider>
        </View>
      </PanGestureRoot>
    </FullWindowOverlay>
  )
}

const styles = StyleSheet.create({ fill: { flex: 1 } })
