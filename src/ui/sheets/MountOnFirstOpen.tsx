// For sheets that are hardly ever opened. Each costs its row or screen nothing until then; from then on it stays, so
// that it can leave with its movement.
import { type ReactNode, useState } from 'react'

export function MountOnFirstOpen({ open, children }: { open: boolean; children: () => ReactNode }) {
  const [wasOpened, setWasOpened] = useState(open)
  if (open && !wasOpened) setWasOpened(true)
  return wasOpened ? children() : null
}
