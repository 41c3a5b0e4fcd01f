// Only a browser shows pages ahead of the router.
import { Activity, type ReactNode } from 'react'

interface KeepAlivePageProps {
  name: string
  children: ReactNode
}

export const KeepAlivePage = ({ children }: KeepAlivePageProps) => children

/** The page of a place ends when it is left, and with it what the frame draws for it. */
export const KEEPS_PAGES_ALIVE = false

interface KeepAliveFramePartProps {
  page: string
  isHidden: boolean
  children: ReactNode
}

export const KeepAliveFramePart = ({ isHidden, children }: KeepAliveFramePartProps) => (
  <Activity mode={isHidden ? 'hidden' : 'visible'}>{children}</Activity>
)
