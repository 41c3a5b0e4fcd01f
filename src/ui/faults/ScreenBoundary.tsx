// Stands around every screen. Whoever meets one that can't be drawn may try again, or go on elsewhere.
import type { ReactNode } from 'react'
import { useT } from '@/i18n'
import { PillButton } from '../forms/PillButton'
import { HomeButton } from '../navigation/HomeButton'
import { PlainPage } from '../navigation/PlainPage'
import { Boundary } from './Boundary'

export function ScreenBoundary({ children }: { children: ReactNode }) {
  return <Boundary instead={retry => <FaultPage onRetry={retry} />}>{children}</Boundary>
}

export function FaultPage({ onRetry }: { onRetry: () => void }) {
  const t = useT()
  return (
    <PlainPage
      title={t('Couldn’t display this page')}
      detail={t('Something went wrong here. The rest of the app still works.')}
    >
      <PillButton tall look="strong" label={t('Try again')} onPress={onRetry} />
      <HomeButton />
    </PlainPage>
  )
}
