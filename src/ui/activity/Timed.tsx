// Names a subtree for whoever profiles the app; draws it unchanged.
import type { ReactNode } from 'react'

export function Timed({ children }: { id: string; children: ReactNode }) {
  return children
}
