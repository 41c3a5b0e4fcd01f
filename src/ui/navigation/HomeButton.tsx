// Leads from anywhere to the chat home. On the home itself there is nothing to lead to.
import { usePathname, useRouter } from 'expo-router'
import { useT } from '@/i18n'
import { PillButton } from '../forms/PillButton'

export function HomeButton() {
  const t = useT()
  const router = useRouter()
  if (usePathname() === '/') return null
  return <PillButton tall label={t('Home')} onPress={() => router.dismissTo('/')} />
}
