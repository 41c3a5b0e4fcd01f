// Reports when the user composes characters with an input method, for example for Chinese. Phones don't provide these
// events.
import type { RefObject } from 'react'

export function useComposition(
  _field: RefObject<unknown>,
  _onStart: () => void,
  /** Receives the text of the field after the composition. */
  _onEnd: (text: string) => void,
): void {}
