// Only a browser shows pages ahead of the router.
import { Activity, type ReactNode } from 'react'

interface PageProps {
  name: string
  children: ReactNode
}

export const WaitingPage = ({ children }: PageProps) => children

/** The page of a place ends when it is left, and with it what the frame draws for it. */
export const KEEPS_PLACES = false

interface PartProps {
  page: string
  waits: boolean
  children: ReactNode
}

export const FramePart = ({ waits, children }: PartProps) => (
  <Activity mode={waits ? 'hidden' : 'visible'}>{children}</Activity>
)
