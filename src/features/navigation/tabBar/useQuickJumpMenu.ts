// State of the quick-jump panel: the tab for which it is open, and the row under the finger.
import { useRef, useState } from 'react'
import type { TabId } from '@/features/shell/places/navigationDestinations'
import { haptics } from '@/ui/haptics'
import { useStableCallback } from '@/ui/useStableCallback'
import { navigateQuickJumpHref } from '../quickJump/navigateQuickJumpHref'
import type { QuickJumpData, QuickJumpTarget } from '../quickJump/quickJumpPanelContent'
import {
  computeQuickJumpHorizontalPosition,
  estimateQuickJumpHeight,
  QUICK_JUMP_GAP,
} from '../quickJump/quickJumpPanelGeometry'
import type { BarGeometry } from './tabBarGeometry'
import type { TabBarSnapshot } from './tabBarGestureState'

const NO_ROW = -1

export function useQuickJumpMenu(
  getCurrentPath: () => string,
  tabBarGeometry: BarGeometry,
  contentWidth: number,
) {
  const [target, setTarget] = useState<{ tab: TabId; slot: number } | null>(null)
  const [highlighted, setHighlighted] = useState(NO_ROW)
  const [items, setItems] = useState<number | null>(null)
  const [measuredHeight, setMeasuredHeight] = useState(0)
  const displayedData = useRef<QuickJumpData>(null)

  const close = useStableCallback(() => {
    displayedData.current = null
    setTarget(null)
    setHighlighted(NO_ROW)
    setItems(null)
    setMeasuredHeight(0)
  })
  const navigate = useStableCallback((to: QuickJumpTarget) => navigateQuickJumpHref(getCurrentPath(), to))
  const onModelChange = useStableCallback((newData: QuickJumpData) => {
    displayedData.current = newData
    setItems(newData.items.length)
  })
  const center =
    tabBarGeometry.left + (target ? (tabBarGeometry.centers[target.slot] ?? tabBarGeometry.width / 2) : 0)
  const position = computeQuickJumpHorizontalPosition(center, contentWidth)
  const height = measuredHeight || estimateQuickJumpHeight(items ?? 0)
  // The panel's position, for the tab bar's gestures. Null until the panel has reported its rows.
  const facts: TabBarSnapshot['quickJump'] = target && items !== null ? { ...position, height, items } : null

  return {
    target,
    facts,
    /** Height that the panel takes up above the bar. */
    heightAboveBar: target ? QUICK_JUMP_GAP + height : 0,
    close,
    highlight: setHighlighted,
    open(tab: TabId, slot: number) {
      haptics.present()
      setTarget({ tab, slot })
    },
    /** Opens the row over which the finger was lifted. */
    choose(index: number) {
      const currentData = displayedData.current
      close()
      const to = currentData && (currentData.items[index] ?? currentData.createAction).href
      if (!to) return
      haptics.selection()
      navigate(to)
    },
    panelProps: {
      ...position,
      highlightedIndex: highlighted,
      onModelChange,
      onHeightChange: setMeasuredHeight,
      onClose: close,
      onSelectHref: navigate,
    },
  }
}
