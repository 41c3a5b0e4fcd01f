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
import { onBack } from '@/platform/browserBack'
import { isComposing } from '@/platform/escapeKey.web'
import { WindowLayer } from '@/ui/consent/layers'
import type { ModalWindowProps } from './ModalWindow'

export type { ModalWindowProps }

interface OpenWindow {
  root: HTMLElement
  cameFrom: Element | null
  /** Takes the focus back when `cameFrom` has gone, as the rows of a menu do that opened a sheet. */
  below: OpenWindow | undefined
}

const open: OpenWindow[] = []
let layer: HTMLElement | undefined

function windowLayer(): HTMLElement {
  if (layer?.isConnected) return layer
  layer = document.body.appendChild(document.createElement('div'))
  document.addEventListener('focusin', keepFocus)
  document.addEventListener('keydown', findFocus, true)
  return layer
}

/**
 * The row that had it is gone when a press led to another page of its sheet. Heard on the way in: a window that the page
 * below opens by the same key isn't closed by it.
 */
function findFocus(event: globalThis.KeyboardEvent): void {
  const top = open.at(-1)
  if (!top || event.target !== document.body) return
  top.root.focus({ preventScroll: true })
  if (event.key !== 'Escape') return
  // Heard below as well, it would ask again what it has just closed.
  event.stopImmediatePropagation()
  top.root.dispatchEvent(new KeyboardEvent('keydown', event))
}

function keepFocus({ target }: FocusEvent): void {
  const top = open.at(-1)
  if (!top || !(target instanceof Element) || layer?.contains(target)) return
  // A field that asks for the focus while a sheet leaves gets it when the sheet has gone.
  top.cameFrom = target
  top.root.focus({ preventScroll: true })
}

function openWindow(root: HTMLElement, cameFrom: Element | null): () => void {
  const opened: OpenWindow = { root, cameFrom, below: open.at(-1) }
  open.push(opened)
  if (!root.contains(document.activeElement)) root.focus({ preventScroll: true })
  return () => {
    open.splice(open.indexOf(opened), 1)
    // While React takes the window away, a field would not hear that it has the focus.
    queueMicrotask(() => {
      const focused = document.activeElement
      if (focused === document.body || root.contains(focused)) giveFocusBack(opened)
    })
  }
}

function giveFocusBack(closed: OpenWindow): void {
  for (let from: OpenWindow | undefined = closed; from; from = from.below) {
    if (!(from.cameFrom instanceof HTMLElement) || !from.cameFrom.isConnected) continue
    from.cameFrom.focus({ preventScroll: true })
    return
  }
}

function goRound(event: KeyboardEvent<HTMLElement>): void {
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
const keepInside = (event: SyntheticEvent) => event.stopPropagation()

const FILL: CSSProperties = {
  position: 'fixed',
  inset: 0,
  zIndex: 9999,
  display: 'flex',
  flexDirection: 'column',
  outline: 'none',
}

const LEAVING: CSSProperties = { ...FILL, pointerEvents: 'none' }

/** Heard on the way in, since text fields keep their keys to themselves. */
function readKey(event: KeyboardEvent<HTMLElement>, onEscape: () => void): void {
  if (open.at(-1)?.root !== event.currentTarget || isComposing(event.nativeEvent)) return
  if (event.key === 'Tab') goRound(event)
  if (event.key !== 'Escape') return
  event.stopPropagation()
  onEscape()
}

export function ModalWindow({ children, label, leaving, onRequestClose }: ModalWindowProps): ReactNode {
  const root = useRef<HTMLDivElement>(null)
  const [cameFrom] = useState(() => document.activeElement)
  useLayoutEffect(() => (root.current ? openWindow(root.current, cameFrom) : undefined), [cameFrom])
  const close = useEffectEvent(onRequestClose)
  useEffect(() => (leaving ? undefined : onBack(() => close())), [leaving])
  return createPortal(
    <div
      ref={root}
      role="dialog"
      aria-modal
      aria-label={label}
      tabIndex={-1}
      style={leaving ? LEAVING : FILL}
      onClick={keepInside}
      onKeyDown={keepInside}
      onKeyDownCapture={event => readKey(event, onRequestClose)}
    >
      <WindowLayer leaving={leaving}>{children}</WindowLayer>
    </div>,
    windowLayer(),
  )
}
