import { useT } from '@/i18n'
import { AppText } from '@/ui/text/AppText'
import { space } from '@/ui/theme/theme'

/** Without this notice, users would take the visible part for the complete file. */
export function TruncatedNotice() {
  return (
    <AppText tone="muted" style={{ paddingTop: space.lg }}>
      {useT()('The rest of this file is too long to show here.')}
    </AppText>
  )
}
