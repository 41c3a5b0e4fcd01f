// iOS refuses to present a second modal window beside a first, so sheets over sheets, and dialogs over
// natively presented screens, would silently not appear. Overlays of the app's window have no such limit.
import { StyleSheet, View } from 'react-native'
import { FullWindowOverlay } from 'react-native-screens'
import { PanRoot } from '@/platform/pan'
import { WindowLayer } from '@/ui/consent/layers'
import type { ModalWindowProps } from './ModalWindow'

export type { ModalWindowProps }

export function ModalWindow({ children, leaving, onRequestClose }: ModalWindowProps) {
  return (
    <FullWindowOverlay>
      <PanRoot style={StyleSheet.absoluteFill} pointerEvents={leaving ? 'none' : 'auto'}>
        <View
          style={styles.fill}
          accessibilityViewIsModal
          onAccessibilityEscape={onRequestClose}
          // React hands touches on to whatever drew the window: a tap beside a menu's rows would press the row behind it.
          onStartShouldSetResponder={() => true}
        >
          <WindowLayer leaving={leaving}>{children}</WindowLayer>
        </View>
      </PanRoot>
    </FullWindowOverlay>
  )
}

const styles = StyleSheet.create({ fill: { flex: 1 } })
