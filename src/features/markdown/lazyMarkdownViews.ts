// Components that few texts need. Each of them is loaded when it is first rendered.
import { lazyComponent } from '@/ui/lazyComponent'

export const InlineVisualCard = lazyComponent(
  async () => (await import('./visuals/InlineVisualCard')).InlineVisualCard,
)
export const VurezadBlock = lazyComponent(async () => (await import('./diagrams/VurezadBlock')).VurezadBlock)
export const MathDisplay = lazyComponent(async () => (await import('./math/mathViews')).MathBlock)
export const MathInText = lazyComponent(async () => (await import('./math/mathViews')).MathInline)
