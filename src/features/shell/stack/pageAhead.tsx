// Only a browser shows pages ahead of the router.
import { Activity, type ReactNode } from 'react'

interface PageProps {
  name: string
  children: ReactNode
}

export const WaitingPage = ({ children }: PageProps) => children

interface PartProps {
  waits: boolean
  children: ReactNode
}

export const ChatPart = ({ waits, children }: PartProps) => (
  <Activity mode={waits ? 'hidden' : 'visible'}>{children}</Activity>
)
