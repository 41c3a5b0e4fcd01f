// Views that few texts need. Each is loaded when the first text does, and shows nothing until then.
import { type ComponentType, lazy, type ReactNode, Suspense } from 'react'
import { Boundary } from '@/ui/faults/Boundary'

interface WhileLoading {
  /** Keeps the place of the view until its code is there. Default nothing. */
  whileLoading?: ReactNode
}

function onFirstUse<Props extends object>(load: () => Promise<ComponentType<Props>>) {
  const View = lazy(async () => ({ default: await load() })) as unknown as ComponentType<Props>
  // biome-ignore lint/correctness/noComponentHookFactories: made once per view, never while drawing
  return function LoadedView({ whileLoading = null, ...props }: Props & WhileLoading) {
    return (
      <Boundary instead={() => whileLoading}>
        <Suspense fallback={whileLoading}>
          <View {...(props as unknown as Props)} />
        </Suspense>
      </Boundary>
    )
  }
}

export const InlineVisualCard = onFirstUse(
  async () => (await import('./visuals/InlineVisualCard')).InlineVisualCard,
)
export const VurezadBlock = onFirstUse(async () => (await import('./diagrams/VurezadBlock')).VurezadBlock)
export const MathDisplay = onFirstUse(async () => (await import('./math/formulas')).MathBlock)
export const MathInText = onFirstUse(async () => (await import('./math/formulas')).MathInline)
