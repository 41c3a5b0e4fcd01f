// Wraps every screen. If a screen can't be rendered, the user can try again or go to another one.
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
