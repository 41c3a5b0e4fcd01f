// A sentence about a turn, with buttons below. Screen readers announce it as soon as it appears.
import { Children, type ReactNode } from 'react'
import { StyleSheet, View } from 'react-native'
import { AppText } from '@/ui/text/AppText'
import { sizes, space } from '@/ui/theme/theme'

export function TranscriptNoticeRow({ text, children }: { text: string; children?: ReactNode }) {
  return (
    <View style={styles.notice} aria-live="polite">
      <AppText variant="secondary" tone="inkSecondary">
        {text}
      </AppText>
      {Children.toArray(children).length > 0 && <View style={styles.actions}>{children}</View>}
    </View>
  )
}

const styles = StyleSheet.create({
  notice: { paddingHorizontal: sizes.screenPadding, paddingVertical: space.sm, gap: space.md },
  actions: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: space.md },
})
