// What the user should know before he does something on the page.
import type { ReactNode } from 'react'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TEXT } from '@/ui/text/centeredTextStyles'

export function AppDetailNote({ children, caution = false }: { children: ReactNode; caution?: boolean }) {
  return (
    <AppText variant="secondary" tone={caution ? 'caution' : 'inkSecondary'} style={CENTERED_TEXT}>
      {children}
    </AppText>
  )
}
