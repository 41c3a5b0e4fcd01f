// Views that few texts need. Each is loaded when the first text does.
import { type ComponentType, lazy, type ReactNode, Suspense } from 'react'
import { Boundary } from '@/ui/faults/Boundary'

interface WhileLoading {
  /** Stands in the place of the view until its code is there, and where it can't be loaded. Default nothing. */
  whileLoading?: ReactNode
}

export function onFirstUse<Props extends object>(load: () => Promise<ComponentType<Props>>) {
  let View = begun()

  /** What once failed to load stays so: the next text that needs it begins anew. */
  function begun() {
    return lazy(async () => {
      try {
        return { default: await load() }
      } catch (failure) {
        View = begun()
        throw failure
      }
    }) as unknown as ComponentType<Props>
  }

  // biome-ignore lint/correctness/noComponentHookFactories: made once per view, never while drawing
  return function LoadedView({ whileLoading = null, ...props }: Props & WhileLoading) {
    'use no memo' // The view changes without telling.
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
