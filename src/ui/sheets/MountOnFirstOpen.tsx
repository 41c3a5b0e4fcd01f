// Renders a sheet only after it has been opened for the first time. From then on, it stays mounted, so that it can
// close with an animation.
import { type ReactNode, useState } from 'react'

export function MountOnFirstOpen({ open, children }: { open: boolean; children: () => ReactNode }) {
  const [wasOpened, setWasOpened] = useState(open)
  if (open && !wasOpened) setWasOpened(true)
  return wasOpened ? children() : null
}
