// What a row of these settings says: its name, and below it what it means.
import { View } from 'react-native'
import type { Spoken } from '@/ui/spokenValue'
import { AppText } from '@/ui/text/AppText'

interface RowWordsProps {
  title: string
  hint?: string
  /** For rows that are pressed: what `useSpokenValue` returned for the hint. */
  spoken?: Spoken
  /** For names and paths, which may be long. */
  oneLine?: boolean
}

export function RowWords({ title, hint, spoken, oneLine = false }: RowWordsProps) {
  const lines = oneLine ? { numberOfLines: 1 } : {}
  return (
    <View style={{ flex: 1, gap: 2 }}>
      <AppText tone="ink" {...lines}>
        {title}
      </AppText>
      {hint ? (
        <AppText {...spoken?.value} variant="secondary" tone="inkSecondary" {...lines}>
          {hint}
        </AppText>
      ) : null}
    </View>
  )
}

export const TWO_LINE_ROW = {
  flexDirection: 'row',
  alignItems: 'center',
  gap: 12,
  minHeight: 62,
  paddingHorizontal: 16,
  paddingVertical: 12,
} as const
