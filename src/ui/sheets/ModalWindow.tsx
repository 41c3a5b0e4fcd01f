// The one window in which sheets, dialogs and menus lie above every screen. Android's windows stack by
// themselves and bring the back button; iOS and browsers have twins of this file.
import { type ReactNode, useLayoutEffect, useState } from 'react'
import { Modal, StyleSheet } from 'react-native'
import { PanGestureRoot } from '@/platform/pan'
import { CoveringWindow } from '@/ui/consent/coveringWindows'

export interface ModalWindowProps {
  children: ReactNode
  /** What a browser's screen reader calls it; phones read its heading. */
  label?: string
  /** It only stays until it has left the display: nothing in it can be pressed any more. */
  isClosing?: boolean
  /** The system's back request, or the Escape key of a browser. */
  onRequestClose: () => void
}

export function ModalWindow({ children, isClosing, onRequestClose }: ModalWindowProps) {
  return (
    <Modal
      visible={useIsPageShown()}
      transparent
      animationType="none"
      statusBarTranslucent
      navigationBarTranslucent
      onRequestClose={onRequestClose}
    >
      <PanGestureRoot style={styles.fill} pointerEvents={isClosing ? 'none' : 'auto'}>
        <CoveringWindow isClosing={isClosing}>{children}</CoveringWindow>
      </PanGestureRoot>
    </Modal>
  )
}

/**
 * Where a page waits, its effects have ended. Android hides its views, but not a window that it opened: unseen, that
 * would keep every touch from the page that is shown.
 */
function useIsPageShown(): boolean {
  const [isShown, setIsShown] = useState(true)
  useLayoutEffect(() => {
    setIsShown(true)
    return () => setIsShown(false)
  }, [])
  return isShown
}

const styles = StyleSheet.create({ fill: { flex: 1 } })
