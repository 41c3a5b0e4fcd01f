// The quick-jump panel above a held tab: which one stands open, and what the finger chooses from it.
import { useRef, useState } from 'react'
import type { RouteReference } from '@/features/shell/navigate'
import type { TabId } from '@/features/shell/places/places'
import { haptics } from '@/ui/haptics'
import { useStableCallback } from '@/ui/useStableCallback'
import { navigateQuickJumpHref } from '../quickJump/navigateQuickJumpHref'
import {
  computeQuickJumpHorizontalPosition,
  estimateQuickJumpHeight,
  QUICK_JUMP_GAP,
} from '../quickJump/place'
import type { QuickJumpData } from '../quickJump/quickJumpData'
import type { BarGeometry } from './barGeometry'
import type { BarFacts } from './gesture'

const NONE = -1

/**
 * Opening only sets the target. The mounted panel then reports its rows through onModelChange and
 * its height through onHeightChange, and the facts for the gesture stay null until the rows are
 * known.
 */
export function useQuickJump(pathNow: () => string, geo: BarGeometry, room: number) {
  const [target, setTarget] = useState<{ tab: TabId; slot: number } | null>(null)
  const [highlighted, setHighlighted] = useState(NONE)
  const [items, setItems] = useState<number | null>(null)
  const [measured, setMeasured] = useState(0)
  const data = useRef<QuickJumpData>(null)

  const close = useStableCallback(() => {
    // Rows and height belong to the panel that is closing. Clearing them makes the next one start
    // with no facts and an estimated height.
    data.current = null
    setTarget(null)
    setHighlighted(NONE)
    setItems(null)
    setMeasured(0)
  })
  const go = useStableCallback((to: RouteReference) => navigateQuickJumpHref(pathNow(), to))
  const onModelChange = useStableCallback((shown: QuickJumpData) => {
    data.current = shown
    setItems(shown.items.length)
  })
  const center = geo.left + (target ? (geo.centers[target.slot] ?? geo.width / 2) : 0)
  const place = computeQuickJumpHorizontalPosition(center, room)
  // A measured height of 0 means not measured yet, so the estimate is used until then.
  const height = measured || estimateQuickJumpHeight(items ?? 0)
  // Compared with null because 0 rows is a valid report: such a panel still has its create action.
  const facts: BarFacts['jump'] = target && items !== null ? { ...place, height, items } : null

  return {
    target,
    facts,
    /** What stands above the bar. */
    raised: target ? QUICK_JUMP_GAP + height : 0,
    close,
    highlight: setHighlighted,
    open(tab: TabId, slot: number) {
      haptics.present()
      setTarget({ tab, slot })
    },
    /** The finger was lifted over this row. */
    choose(index: number) {
      // Has to be read before close, which clears the ref.
      const shown = data.current
      close()
      // An index without a row selects the create action: with 3 items, 0 to 2 are rows and 3 is
      // the action. If the panel never reported its data, nothing opens.
      const to = shown && (shown.items[index] ?? shown.createAction).href
      if (!to) return
      haptics.selection()
      go(to)
    },
    panel: {
      ...place,
      highlightedIndex: highlighted,
      onModelChange,
      onHeightChange: setMeasured,
      onClose: close,
      onSelectHref: go,
    },
  }
}
