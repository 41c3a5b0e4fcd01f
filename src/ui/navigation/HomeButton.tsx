// A button that opens the home screen. It isn't shown on the home screen itself.
import { usePathname, useRouter } from 'expo-router'
import { useT } from '@/i18n'
import { PillButton } from '../forms/PillButton'

export function HomeButton() {
  const t = useT()
  const router = useRouter()
  if (usePathname() === '/') return null
  return <PillButton tall label={t('Home')} onPress={() => router.dismissTo('/')} />
}
