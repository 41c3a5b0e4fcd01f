// Views that few texts need. Each is loaded when the first text does.
import { onFirstUse } from '@/ui/onFirstUse'

export const InlineVisualCard = onFirstUse(
  async () => (await import('./visuals/InlineVisualCard')).InlineVisualCard,
)
export const VurezadBlock = onFirstUse(async () => (await import('./diagrams/VurezadBlock')).VurezadBlock)
export const MathDisplay = onFirstUse(async () => (await import('./math/formulas')).MathBlock)
export const MathInText = onFirstUse(async () => (await import('./math/formulas')).MathInline)
