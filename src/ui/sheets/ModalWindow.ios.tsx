// iOS refuses to present a second modal window beside a first, so sheets over sheets, and dialogs over
// natively presented screens, would silently not appear. Overlays of the app's window have no such limit.
import { StyleSheet, View } from 'react-native'
import { FullWindowOverlay } from 'react-native-screens'
import { PanGestureRoot } from '@/platform/pan'
import { CoveringWindow } from '@/ui/consent/coveringWindows'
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
          // React hands touches on to whatever drew the window: a tap beside a menu's rows would press the row behind it.
          onStartShouldSetResponder={() => true}
        >
          <CoveringWindow isClosing={isClosing}>{children}</CoveringWindow>
        </View>
      </PanGestureRoot>
    </FullWindowOverlay>
  )
}

const styles = StyleSheet.create({ fill: { flex: 1 } })
