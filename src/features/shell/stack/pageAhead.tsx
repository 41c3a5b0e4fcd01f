// Phones build a place's page for each visit: none stands ahead of the router.
import type { ReactNode } from 'react'

export const FRAME_BODY = 'session-body'
export const FRAME_FOOTER = 'session-persistent-footer'

interface PageProps {
  name: string
  children: ReactNode
}

export const WaitingPage = ({ children }: PageProps) => children

export const ChatPart = ({ children }: Pick<PageProps, 'children'>) => children

export const showAhead = (_address: string): (() => void) | null => null
