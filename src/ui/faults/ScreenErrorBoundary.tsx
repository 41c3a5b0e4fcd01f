// Stands around every screen. Whoever meets one that can't be drawn may try again, or go on elsewhere.
import type { ReactNode } from 'react'
import { useT } from '@/i18n'
import { PillButton } from '../forms/PillButton'
import { FullPageNotice } from '../navigation/FullPageNotice'
import { HomeButton } from '../navigation/HomeButton'
import { ErrorBoundary } from './ErrorBoundary'

export function ScreenErrorBoundary({ children }: { children: ReactNode }) {
  return <ErrorBoundary fallback={retry => <ErrorPage onRetry={retry} />}>{children}</ErrorBoundary>
}

export function ErrorPage({ onRetry }: { onRetry: () => void }) {
  const t = useT()
  return (
    <FullPageNotice
      title={t('Couldn’t display this page')}
      detail={t('Something went wrong here. The rest of the app still works.')}
    >
      <PillButton tall variant="strong" label={t('Try again')} onPress={onRetry} />
      <HomeButton />
    </FullPageNotice>
  )
}
