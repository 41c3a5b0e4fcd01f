// The window for all sheets, dialogs and menus, which are above every screen. On Android, windows stack by themselves
// and handle the back button. iOS and browsers have their own versions of this file.
import { type ReactNode, useLayoutEffect, useState } from 'react'
import { Modal, StyleSheet } from 'react-native'
import { PanGestureRoot } from '@/platform/pan'
import { ModalLayerProvider } from '@/ui/consent/screenVisibility'

export interface ModalWindowProps {
  children: ReactNode
  /** Accessibility label in browsers. Phones read the heading instead. */
  label?: string
  /** True while the exit animation runs. Nothing in the window can be pressed any more. */
  isClosing?: boolean
  /** Called for the system's back action, or the Escape key in a browser. */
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
        <ModalLayerProvider isClosing={isClosing}>{children}</ModalLayerProvider>
      </PanGestureRoot>
    </Modal>
  )
}

/**
 * Returns false while another page covers this one. Android hides the covered page, but not a window that it opened.
 * This window would be invisible and block all touches. React runs the cleanup of layout effects when it hides a page.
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
