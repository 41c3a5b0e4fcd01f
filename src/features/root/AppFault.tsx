// Stands in the place of the whole app when even what lies around its screens can't be drawn. It leans on nothing
// that the app brings.
import { useT } from '@/i18n'
import { restart } from '@/platform/restart'
import { PillButton } from '@/ui/forms/PillButton'
import { PlainPage } from '@/ui/navigation/PlainPage'

export function AppFault({ retry }: { retry: () => Promise<void> }) {
  const t = useT()
  return (
    <PlainPage title={t('Something went wrong.')} detail={t('Work on your computer isn’t affected.')}>
      <PillButton tall look="strong" label={t('Try again')} onPress={() => void retry()} />
      <PillButton tall label={t('Restart Tarn')} onPress={restart} />
    </PlainPage>
  )
}
