// Shown for an address the app does not have.
import { useT } from '@/i18n'
import { HomeButton } from '@/ui/navigation/HomeButton'
import { PlainPage } from '@/ui/navigation/PlainPage'

export function NotFoundScreen() {
  return (
    <PlainPage title={useT()('Page not found')}>
      <HomeButton />
    </PlainPage>
  )
}
