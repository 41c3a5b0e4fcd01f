// Examples that throw while rendering: a list row, a sheet and a complete page. Their error boundaries should catch the
// errors.
import { useState } from 'react'
import { View } from 'react-native'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { SettingsRow } from '@/ui/settings/SettingsPage'
import { BottomSheet } from '@/ui/sheets/BottomSheet'
import { space } from '@/ui/theme/theme'

function BrokenComponent(): never {
  throw new Error('Thrown on purpose')
}

export function RenderErrorExamples() {
  const [isPageBroken, setPageBroken] = useState(false)
  const [isSheetOpen, setSheetOpen] = useState(false)
  if (isPageBroken) return <BrokenComponent />
  return (
    <View style={{ gap: space.xl }}>
      <ChoiceCard>
        <SettingsRow label="Break this page" onPress={() => setPageBroken(true)} />
        <BrokenComponent />
        <SettingsRow label="Open a broken sheet" onPress={() => setSheetOpen(true)} />
      </ChoiceCard>
      <BottomSheet open={isSheetOpen} onClose={() => setSheetOpen(false)} title="Broken">
        <BrokenComponent />
      </BottomSheet>
    </View>
  )
}
