// Views that few texts need. Each is loaded when the first text does.
import { lazyComponent } from '@/ui/lazyComponent'

export const InlineVisualCard = lazyComponent(
  async () => (await import('./visuals/InlineVisualCard')).InlineVisualCard,
)
export const VurezadBlock = lazyComponent(async () => (await import('./diagrams/VurezadBlock')).VurezadBlock)
export const MathDisplay = lazyComponent(async () => (await import('./math/mathViews')).MathBlock)
export const MathInText = lazyComponent(async () => (await import('./math/mathViews')).MathInline)
