// Things that throw while they are drawn: a row of a list, a sheet, the whole page.
import { useState } from 'react'
import { View } from 'react-native'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { SettingsRow } from '@/ui/settings/SettingsPage'
import { BottomSheet } from '@/ui/sheets/BottomSheet'
import { space } from '@/ui/theme/theme'

/**
 * Typed never because it doesn't return; TypeScript still accepts it as a component.
 */
function Odd(): never {
  throw new Error('Thrown on purpose')
}

export function FaultsSection() {
  const [page, setPage] = useState(false)
  const [sheet, setSheet] = useState(false)
  // Comes after both hooks, so their order stays the same. Here the section itself renders Odd, so
  // the error reaches a boundary above it; the one in the sheet is thrown when the sheet draws its
  // content.
  if (page) return <Odd />
  return (
    <View style={{ gap: space.xl }}>
      <ChoiceCard>
        <SettingsRow label="Break this page" onPress={() => setPage(true)} />
        <Odd />
        <SettingsRow label="Open a broken sheet" onPress={() => setSheet(true)} />
      </ChoiceCard>
      <BottomSheet open={sheet} onClose={() => setSheet(false)} title="Broken">
        <Odd />
      </BottomSheet>
    </View>
  )
}
