// Only a browser shows pages ahead of the router.
import type { ReactNode } from 'react'

interface PageProps {
  name: string
  children: ReactNode
}

export const WaitingPage = ({ children }: PageProps) => children

export const ChatPart = ({ children }: Pick<PageProps, 'children'>) => children
