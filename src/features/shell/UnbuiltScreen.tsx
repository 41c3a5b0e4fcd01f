// Stands at every address whose screen is not built yet, so that a link never ends on an error.
import { Stack, usePathname } from 'expo-router'
import { useT } from '@/i18n'
import { HomeButton } from '@/ui/navigation/HomeButton'
import { PlainPage } from '@/ui/navigation/PlainPage'

export function UnbuiltScreen() {
  return (
    <>
      <Stack.Screen options={{ title: '' }} />
      <PlainPage title={useT()("This page isn't built yet.")} detail={usePathname()}>
        <HomeButton />
      </PlainPage>
    </>
  )
}
