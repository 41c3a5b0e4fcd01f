// For sheets that are hardly ever opened. Each costs its row or screen nothing until then; from then on it stays, so
// that it can leave with its movement.
import { type ReactNode, useState } from 'react'

export function FromFirstOpening({ open, children }: { open: boolean; children: () => ReactNode }) {
  const [opened, setOpened] = useState(open)
  if (open && !opened) setOpened(true)
  return opened ? children() : null
}
