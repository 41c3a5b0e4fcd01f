// News of characters that are still being put together, as Chinese ones are. Phones don't tell of it.
import type { RefObject } from 'react'

export function useComposition(
  _field: RefObject<unknown>,
  _onStart: () => void,
  /** With what the field holds then. */
  _onEnd: (text: string) => void,
): void {}
