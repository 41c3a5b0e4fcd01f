// Shown for an address the app does not have.
import { useT } from '@/i18n'
import { PlainPage } from './PlainPage'

export function NotFoundScreen() {
  return <PlainPage title={useT()('There is nothing at this address.')} />
}
