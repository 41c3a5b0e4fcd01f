// Error page that replaces the whole app if the layout around its screens can't be rendered. It must not depend on any
// of the app's providers.
import { useT } from '@/i18n'
import { restartApp } from '@/platform/restartApp'
import { PillButton } from '@/ui/forms/PillButton'
import { FullPageNotice } from '@/ui/navigation/FullPageNotice'

export function AppErrorPage({ retry }: { retry: () => Promise<void> }) {
  const t = useT()
  return (
    <FullPageNotice title={t('Something went wrong.')} detail={t('Work on your computer isn’t affected.')}>
      <PillButton tall variant="strong" label={t('Try again')} onPress={() => void retry()} />
      <PillButton tall label={t('Restart Tarn')} onPress={restartApp} />
    </FullPageNotice>
  )
}
