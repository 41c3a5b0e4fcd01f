// Hint or warning on an item's page that the user should read before acting.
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
