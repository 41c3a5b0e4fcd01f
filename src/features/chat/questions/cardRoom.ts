// How a card of consent is laid out: whatever the window, the question, what is allowed and the answers stay in view.
import { useWindowDimensions } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { useContentWidth } from '@/features/shell/drawer/contentPane'
import { useKeyboardHeight } from '@/platform/keyboard'
import type { PromptOption } from '@/tarn/conversation/types'
import { sizes, space, typography } from '@/ui/theme/theme'
import type { TargetRoom } from './approval'

export interface CardRoom {
  /** The question and its answers stand side by side, as on a turned phone. */
  isFlat: boolean
  /** What a flat card can be high inside without reaching under the header. */
  flatHeight: number
  /** There is room for the agent's reason. Without it, the details tell it. */
  showsReason: boolean
  target: TargetRoom
}

const FLAT_HEIGHT = 480
const FLAT_WIDTH = 460
const LOW_HEIGHT = 600
/** Of a monospaced character. */
const COLUMN = 7.9
/** Between the window's edges and the command: the card's margins, its own and those of the block inside. */
const AROUND = 6 * space.lg
/** Above and below the inside of a card: the header, the composer and the tab bar. */
const ABOVE_AND_BELOW = 224
const LEAST_HEIGHT = 96

export function useCardRoom(): CardRoom {
  const width = useContentWidth()
  const height = useWindowDimensions().height - useKeyboardHeight()
  const { bottom } = useSafeAreaInsets()
  const isFlat = height < FLAT_HEIGHT && width >= FLAT_WIDTH
  const rows = isFlat ? 2 : height < FLAT_HEIGHT ? 1 : 3
  const columns = Math.floor(
    (isFlat ? (width - space.xl) / 2 - AROUND / 2 - space.lg : width - AROUND) / COLUMN,
  )
  return {
    isFlat,
    flatHeight: Math.max(LEAST_HEIGHT, height - bottom - ABOVE_AND_BELOW),
    showsReason: height >= LOW_HEIGHT,
    target: { rows, columns: Math.max(20, columns) },
  }
}

const ROW = sizes.touch + space.xxs
const DESCRIBED_ROW = ROW + typography.secondary.lineHeight

/** Where not all answers fit, the label of the last one in sight is cut in half: there is more below. */
export function showsMore(height: number, options: readonly PromptOption[]): number {
  let end = 0
  let cut = height
  for (const { description } of options) {
    if (end + ROW / 2 <= height) cut = end + ROW / 2
    end += description ? DESCRIBED_ROW : ROW
  }
  return end > height ? cut : height
}
