// Shown while the user signs in in the browser. A button opens the sign-in page again, because the browser may have
// blocked it.
import { useT } from '@/i18n'
import { PrimaryButton } from '@/ui/forms/PrimaryButton'
import { AppText } from '@/ui/text/AppText'
import { openOutsideApp } from './openOutsideApp'

export function WaitingForAppSignIn({ url, onCancel }: { url: string; onCancel: () => void }) {
  const t = useT()
  return (
    <>
      <AppText variant="secondary" tone="inkSecondary" aria-live="polite">
        {t('Finish signing in in your browser. This page updates when it is done.')}
      </AppText>
      <PrimaryButton
        quiet
        label={t('Open the sign-in page again')}
        onPress={() => void openOutsideApp(url)}
      />
      <PrimaryButton quiet label={t('Cancel')} onPress={onCancel} />
    </>
  )
}
