// A browser's windows lie in one layer of the page, the newest on top. The focus stays in the topmost one and
// goes back to where it was when that closes.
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
import { CoveringWindow } from '@/ui/consent/coveringWindows'
import type { ModalWindowProps } from './ModalWindow'

export type { ModalWindowProps }

interface OpenWindow {
  root: HTMLElement
  previousFocus: Element | null
  /** Takes the focus back when `previousFocus` has gone, as the rows of a menu do that opened a sheet. */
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
 * The row that had it is gone when a press led to another page of its sheet. Heard on the way in: a window that the page
 * below opens by the same key isn't closed by it.
 */
function recoverFocus(event: globalThis.KeyboardEvent): void {
  const top = openWindows.at(-1)
  if (!top || event.target !== document.body) return
  top.root.focus({ preventScroll: true })
  if (event.key !== 'Escape') return
  // Heard below as well, it would ask again what it has just closed.
  event.stopImmediatePropagation()
  top.root.dispatchEvent(new KeyboardEvent('keydown', event))
}

function keepFocus({ target }: FocusEvent): void {
  const top = openWindows.at(-1)
  if (!top || !(target instanceof Element) || windowContainer?.contains(target)) return
  // A field that asks for the focus while a sheet leaves gets it when the sheet has gone.
  top.previousFocus = target
  top.root.focus({ preventScroll: true })
}

function openWindow(root: HTMLElement, previousFocus: Element | null): () => void {
  const opened: OpenWindow = { root, previousFocus, below: openWindows.at(-1) }
  openWindows.push(opened)
  if (!root.contains(document.activeElement)) root.focus({ preventScroll: true })
  return () => {
    openWindows.splice(openWindows.indexOf(opened), 1)
    // While React takes the window away, a field would not hear that it has the focus.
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
  const stops = [
    ...root.querySelectorAll<HTMLElement>('a, button, input, textarea, select, [tabindex]'),
  ].filter(
    element => element.tabIndex >= 0 && !element.matches(':disabled') && element.getClientRects().length > 0,
  )
  const [edge, next] = event.shiftKey ? [stops[0], stops.at(-1)] : [stops.at(-1), stops[0]]
  const focused = document.activeElement
  if (focused !== edge && !(event.shiftKey && focused === root)) return
  event.preventDefault()
  next?.focus()
}

// React hands events on to whatever drew the window: a tap in a menu would also open the row behind it.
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

/** Heard on the way in, since text fields keep their keys to themselves. */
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
      <CoveringWindow isClosing={isClosing}>{children}</CoveringWindow>
    </div>,
    getWindowContainer(),
  )
}
