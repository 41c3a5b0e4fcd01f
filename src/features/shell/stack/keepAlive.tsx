// The version for phones, which unmount the page of a tab when the user leaves it. Only browsers keep these pages
// alive.
import { Activity, type ReactNode } from 'react'

interface KeepAlivePageProps {
  name: string
  children: ReactNode
}

export const KeepAlivePage = ({ children }: KeepAlivePageProps) => children

/** False on phones: when the user leaves a tab, its page is unmounted, together with its header and composer. */
export const KEEPS_PAGES_ALIVE = false

interface KeepMountedWhileHiddenProps {
  page: string
  isHidden: boolean
  children: ReactNode
}

export const KeepMountedWhileHidden = ({ isHidden, children }: KeepMountedWhileHiddenProps) => (
  <Activity mode={isHidden ? 'hidden' : 'visible'}>{children}</Activity>
)
