// Large preview of an HTML page that an agent has made. Replaces the item's summary, to which a button leads back.
import { View } from 'react-native'
import { useT } from '@/i18n'
import { RowButton } from '@/ui/choices/RowButton'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { sizes, space, themedStyles } from '@/ui/theme/theme'
import { SandboxedFrame } from './SandboxedFrame'

interface SandboxedHtmlPreviewProps {
  html: string
  onBack: () => void
}

/**
 * Passes no height to `SandboxedFrame`, so the page takes all the space that the bar leaves. The
 * parent has to give this view a bounded height, because it sizes itself with `flex: 1`.
 */
export function SandboxedHtmlPreview({ html, onBack }: SandboxedHtmlPreviewProps) {
  const t = useT()
  const styles = useStyles()
  // Nothing here remembers whether the preview is open: the owner has to take it away in `onBack`.
  const back = () => {
    haptics.selection()
    onBack()
  }
  return (
    <View style={{ flex: 1 }}>
      <View style={styles.bar}>
        <RowButton role="button" aria-label={t('Show summary')} onPress={back} style={styles.back}>
          <Icon name="back" size={sizes.iconSmall} />
          <AppText variant="uiMedium">{t('Show summary')}</AppText>
        </RowButton>
      </View>
      <SandboxedFrame html={html} />
    </View>
  )
}

/**
 * In a row, the button is only as wide as its icon and label, while the line below spans the full
 * width. `minHeight` keeps the button tall enough to touch, even with small text.
 */
const useStyles = themedStyles(colors => ({
  bar: { flexDirection: 'row', borderBottomWidth: 1, borderBottomColor: colors.hairline },
  back: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.sm,
    minHeight: sizes.touch,
    paddingHorizontal: sizes.screenPadding,
  },
}))
