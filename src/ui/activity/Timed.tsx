// Marks a subtree with a name, which React's developer tools show as `id`. Renders the children unchanged.
import type { ReactNode } from 'react'

export function Timed({ children }: { id: string; children: ReactNode }) {
  return children
}
