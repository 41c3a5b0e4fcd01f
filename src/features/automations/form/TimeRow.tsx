// Time of day in two small fields. The form receives only complete times. Until a time is complete, the fields show
// what was typed.
import { useState } from 'react'
import { View } from 'react-native'
import { useT } from '@/i18n'
import { deviceTimezone } from '@/tarn/words/formatScheduledTasks'
import { isSameTimeZone } from '@/tarn/words/timeZones'
import { AppText } from '@/ui/text/AppText'
import { AppTextInput } from '@/ui/text/AppTextInput'
import { radii, sizes, space, tabularNums, themedStyles, typography } from '@/ui/theme/theme'
import { timeOfDayFrom } from './taskSaveInput'

interface TimeRowProps {
  /** "09:00" */
  value: string
  onChange: (time: string) => void
  /** Time zone of the schedule. It is displayed only if it isn't the phone's. */
  zone?: string
}

type TimeParts = readonly [hour: string, minute: string]

const firstTwoDigits = (text: string) => text.replace(/\D/g, '').slice(0, 2)

export function TimeRow({ value, onChange, zone }: TimeRowProps) {
  const t = useT()
  const styles = useStyles()
  const [typed, setTyped] = useState<TimeParts | null>(null)
  const [hour, minute] = typed ?? [value.slice(0, 2), value.slice(3, 5)]
  const updateTime = (parts: TimeParts) => {
    const time = timeOfDayFrom(...parts)
    // Ignore a digit that makes the time invalid, such as the "4" in "24". Otherwise, the field would show "24", but
    // the form would save the earlier "2".
    if (!time && parts.every(Boolean)) return
    setTyped(parts)
    if (time && time !== value) onChange(time)
  }
  const fieldProps = {
    keyboardType: 'number-pad',
    maxLength: 2,
    selectTextOnFocus: true,
    onBlur: () => setTyped(null),
    style: styles.field,
  } as const
  return (
    <View style={styles.row}>
      <AppText style={styles.label}>
        {t('Time')}
        {zone && !isSameTimeZone(zone, deviceTimezone()) && (
          <AppText tone="inkSecondary">{` (${zone})`}</AppText>
        )}
      </AppText>
      <AppTextInput
        {...fieldProps}
        accessibilityLabel={t('Hour')}
        value={hour}
        onChangeText={text => updateTime([firstTwoDigits(text), minute])}
      />
      <AppText tone="inkSecondary">:</AppText>
      <AppTextInput
        {...fieldProps}
        accessibilityLabel={t('Minute')}
        value={minute}
        onChangeText={text => updateTime([hour, firstTwoDigits(text)])}
      />
    </View>
  )
}

const useStyles = themedStyles(colors => ({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.sm,
    minHeight: sizes.row,
    paddingHorizontal: space.xl,
  },
  // The names of some time zones need more than one line.
  label: { flex: 1, minWidth: 0, paddingVertical: space.sm },
  field: {
    ...typography.uiMedium,
    ...tabularNums,
    width: sizes.touch,
    height: 36,
    padding: 0,
    textAlign: 'center',
    borderRadius: radii.control,
    backgroundColor: colors.fillSecondary,
  },
}))
