// Shown for an address the app does not have.
import { useT } from '@/i18n'
import { HomeButton } from '@/ui/navigation/HomeButton'
import { PlainPage } from '@/ui/navigation/PlainPage'

export function NotFoundScreen() {
  return (
    <PlainPage title={useT()('There is nothing at this address.')}>
      <HomeButton />
    </PlainPage>
  )
}
