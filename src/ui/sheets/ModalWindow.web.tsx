// In browsers, all windows are in one container, with the newest on top. The focus stays in the topmost window, and
// returns to its previous element when that window closes.
import {
  type CSSProperties,
  type KeyboardEvent,
  type ReactNode,
  type SyntheticEvent,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { createPortal } from 'react-dom'
import { onBrowserBack } from '@/platform/browserBack'
import { isComposing } from '@/platform/escapeKey.web'
import { ModalLayerProvider } from '@/ui/consent/screenVisibility'
import type { ModalWindowProps } from './ModalWindow'

export type { ModalWindowProps }

interface OpenWindow {
  root: HTMLElement
  previousFocus: Element | null
  /**
   * Used to restore the focus if `previousFocus` no longer exists, for example because it was in a menu that opened
   * this sheet.
   */
  below: OpenWindow | undefined
}

const openWindows: OpenWindow[] = []
let windowContainer: HTMLElement | undefined

function getWindowContainer(): HTMLElement {
  if (windowContainer?.isConnected) return windowContainer
  windowContainer = document.body.appendChild(document.createElement('div'))
  document.addEventListener('focusin', keepFocus)
  document.addEventListener('keydown', recoverFocus, true)
  return windowContainer
}

/**
 * Moves the focus back into the window if the focused element no longer exists. Runs in the capture phase, before the
 * page below receives the key. If that page opened a window first, the same key would close it.
 */
function recoverFocus(event: globalThis.KeyboardEvent): void {
  const top = openWindows.at(-1)
  if (!top || event.target !== document.body) return
  top.root.focus({ preventScroll: true })
  if (event.key !== 'Escape') return
  // If the page below also received this key, it would reopen the question that the key has just closed.
  event.stopImmediatePropagation()
  top.root.dispatchEvent(new KeyboardEvent('keydown', event))
}

function keepFocus({ target }: FocusEvent): void {
  const top = openWindows.at(-1)
  if (!top || !(target instanceof Element) || windowContainer?.contains(target)) return
  // If a field behind the sheet requests the focus, it gets the focus when the sheet has closed.
  top.previousFocus = target
  top.root.focus({ preventScroll: true })
}

function openWindow(root: HTMLElement, previousFocus: Element | null): () => void {
  const opened: OpenWindow = { root, previousFocus, below: openWindows.at(-1) }
  openWindows.push(opened)
  if (!root.contains(document.activeElement)) root.focus({ preventScroll: true })
  return () => {
    openWindows.splice(openWindows.indexOf(opened), 1)
    // Wait until React has removed the window. Until then, a field wouldn't receive its focus event.
    queueMicrotask(() => {
      const focused = document.activeElement
      if (focused === document.body || root.contains(focused)) restoreFocus(opened)
    })
  }
}

function restoreFocus(closed: OpenWindow): void {
  for (let from: OpenWindow | undefined = closed; from; from = from.below) {
    if (!(from.previousFocus instanceof HTMLElement) || !from.previousFocus.isConnected) continue
    from.previousFocus.focus({ preventScroll: true })
    return
  }
}

function wrapTabFocus(event: KeyboardEvent<HTMLElement>): void {
  const root = event.currentTarget
  const tabStops = [
    ...root.querySelectorAll<HTMLElement>('a, button, input, textarea, select, [tabindex]'),
  ].filter(
    element => element.tabIndex >= 0 && !element.matches(':disabled') && element.getClientRects().length > 0,
  )
  const [edge, next] = event.shiftKey ? [tabStops[0], tabStops.at(-1)] : [tabStops.at(-1), tabStops[0]]
  const focused = document.activeElement
  if (focused !== edge && !(event.shiftKey && focused === root)) return
  event.preventDefault()
  next?.focus()
}

// React passes events on to the component that rendered the window. Without this, a tap in a menu would also open the
// row behind the menu.
const stopPropagation = (event: SyntheticEvent) => event.stopPropagation()

const FILL_STYLE: CSSProperties = {
  position: 'fixed',
  inset: 0,
  zIndex: 9999,
  display: 'flex',
  flexDirection: 'column',
  outline: 'none',
}

const CLOSING_STYLE: CSSProperties = { ...FILL_STYLE, pointerEvents: 'none' }

/** Handles the Tab and Escape keys. Runs in the capture phase, because text fields don't pass on their key events. */
function onWindowKeyDown(event: KeyboardEvent<HTMLElement>, onEscape: () => void): void {
  if (openWindows.at(-1)?.root !== event.currentTarget || isComposing(event.nativeEvent)) return
  if (event.key === 'Tab') wrapTabFocus(event)
  if (event.key !== 'Escape') return
  event.stopPropagation()
  onEscape()
}

export function ModalWindow({ children, label, isClosing, onRequestClose }: ModalWindowProps): ReactNode {
  const root = useRef<HTMLDivElement>(null)
  const [previousFocus] = useState(() => document.activeElement)
  useLayoutEffect(() => (root.current ? openWindow(root.current, previousFocus) : undefined), [previousFocus])
  const close = useEffectEvent(onRequestClose)
  useEffect(() => (isClosing ? undefined : onBrowserBack(() => close())), [isClosing])
  return createPortal(
    <div
      ref={root}
      role="dialog"
      aria-modal
      aria-label={label}
      tabIndex={-1}
      style={isClosing ? CLOSING_STYLE : FILL_STYLE}
      onClick={stopPropagation}
      onKeyDown={stopPropagation}
      onKeyDownCapture={event => onWindowKeyDown(event, onRequestClose)}
    >
      <ModalLayerProvider isClosing={isClosing}>{children}</ModalLayerProvider>
    </div>,
    getWindowContainer(),
  )
}
