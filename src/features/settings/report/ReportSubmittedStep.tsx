// Last step of a problem report: confirms that the report has arrived.
import { View } from 'react-native'
import { useT } from '@/i18n'
import { PrimaryButton } from '@/ui/forms/PrimaryButton'
import { Icon } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { centeredCircleStyle, sizes, space, tabularNums, useColors, withAlpha } from '@/ui/theme/theme'

/**
 * Passed to `centeredCircleStyle`, which styles the view around the check mark.
 */
const CIRCLE_SIZE = 48
/** The first characters of the id are enough to find the report. */
const SHORT_ID_LENGTH = 8

/**
 * The confirmation doesn't depend on `id`: if it is missing, only the line with the report ID is
 * left out. `slice` copes with short ids, so one of 36 characters is cut to its first 8, and one
 * of 5 is shown whole. The texts stand in a polite live region, so a screen reader announces them
 * without interrupting its current speech. The button stays outside that region.
 */
export function ReportSubmittedStep({ id, onDone }: { id?: string; onDone: () => void }) {
  const t = useT()
  // One theme colour serves twice: at full strength for the check mark, and with an alpha of 0.14
  // for the circle behind it.
  const { success } = useColors()
  return (
    <>
      <View aria-live="polite" style={{ alignItems: 'center', gap: space.md, paddingVertical: space.xl }}>
        <View
          style={{
            ...centeredCircleStyle(CIRCLE_SIZE),
            marginBottom: space.md,
            backgroundColor: withAlpha(success, 0.14),
          }}
        >
          <Icon name="check" size={sizes.iconLg} color={success} />
        </View>
        <AppText variant="heading" tone="ink">
          {t('Feedback received')}
        </AppText>
        <AppText tone="inkSecondary" style={{ textAlign: 'center' }}>
          {t('Thank you. Your report has been sent to the Tarn team.')}
        </AppText>
        {id && (
          <AppText variant="secondary" tone="inkSecondary" style={tabularNums}>
            {t('Report ID: {id}', { id: id.slice(0, SHORT_ID_LENGTH) })}
          </AppText>
        )}
      </View>
      <PrimaryButton label={t('Done')} onPress={onDone} />
    </>
  )
}
