// The browser's twin. What is only transparent is painted all the same, with every frame of the page before it.
import type { seenWhen as phone } from './seenWhen'

export const seenWhen = ((isSeen: boolean) => ({
  visibility: isSeen ? 'visible' : 'hidden',
})) as unknown as typeof phone
