// Shown for an address the app does not have.
import { useT } from '@/i18n'
import { FullPageNotice } from '@/ui/navigation/FullPageNotice'
import { HomeButton } from '@/ui/navigation/HomeButton'

export function NotFoundScreen() {
  return (
    <FullPageNotice title={useT()('Page not found')}>
      <HomeButton />
    </FullPageNotice>
  )
}
