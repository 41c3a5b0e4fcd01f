// Marks a subtree with a name for profiling. Renders its children unchanged.
import type { ReactNode } from 'react'

export function Timed({ children }: { id: string; children: ReactNode }) {
  return children
}
