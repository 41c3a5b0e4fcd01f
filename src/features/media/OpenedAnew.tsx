// Whatever is opened is looked at again: the file may have changed since a chat showed it.
import { type ReactNode, useState } from 'react'
import { NamedBy } from './useMediaSource'

let openings = 0

export function OpenedAnew({ children }: { children: ReactNode }) {
  const [opening] = useState(() => `opening ${++openings}`)
  return <NamedBy value={opening}>{children}</NamedBy>
}
