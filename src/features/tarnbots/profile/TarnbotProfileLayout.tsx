// Sheet that contains all pages of a Tarnbot's profile.
import { Stack, useGlobalSearchParams } from 'expo-router'
import { StyleSheet, View } from 'react-native'
import { useT } from '@/i18n'
import { BackOrCloseButton } from '@/ui/navigation/BackOrCloseButton'
import { sheetScreenLayout } from '@/ui/navigation/headerComponents'
import { modalStackOptions } from '@/ui/navigation/headerOptions'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { androidBackHeader } from '@/ui/settings/androidBackHeader'
import { ModalSheet } from '@/ui/sheets/ModalSheet'
import { AppText } from '@/ui/text/AppText'
import { VerbatimText } from '@/ui/text/Text'
import { useColors } from '@/ui/theme/theme'
import { useTarnbot } from '../useTarnbot'

/** Shortens the Tarnbot's name if it is long, so that the title of the page stays readable. */
function PageTitle({ name, title }: { name: string; title: string }) {
  // The row is one accessible heading, so a screen reader announces name and page title together
  // instead of as two separate texts.
  return (
    <View accessible role="heading" style={styles.line}>
      <AppText variant="title" numberOfLines={1} style={styles.name}>
        {name}
      </AppText>
      <AppText variant="title" numberOfLines={1} style={styles.title}>
        <VerbatimText>{`\u00a0· ${title}`}</VerbatimText>
      </AppText>
    </View>
  )
}

export function TarnbotProfileLayout() {
  const t = useT()
  const colors = useColors()
  // The layout sits above the pages, so it reads the id from the global parameters, which follow
  // the focused route.
  const { tarnbotId = '' } = useGlobalSearchParams<{ tarnbotId?: string }>()
  // The || also replaces an empty name, which ?? would keep. The same fallback applies while no
  // Tarnbot is found for the id.
  const name = useTarnbot(tarnbotId)?.name || t('Tarnbot')
  // The plain title is passed as well as the header with the Tarnbot's name. Keys returned by
  // androidBackHeader win because they are spread last. The "file" page gets an empty title here,
  // since TarnbotFileScreen sets its own once it knows which text is open.
  const pageOptions = (title: string) => ({
    title,
    ...androidBackHeader(<PageTitle name={name} title={title} />),
  })
  return (
    <ModalSheet onClose={leaveScreen}>
      <Stack screenOptions={modalStackOptions(colors)} screenLayout={sheetScreenLayout(colors.sheet)}>
        <Stack.Screen
          name="index"
          options={{ title: '', headerLeft: () => <BackOrCloseButton onPress={leaveScreen} /> }}
        />
        <Stack.Screen name="edit" options={pageOptions(t('Edit'))} />
        <Stack.Screen name="memory" options={pageOptions(t('Memory recall'))} />
        <Stack.Screen name="library" options={pageOptions(t('Library'))} />
        <Stack.Screen name="computer" options={pageOptions(t('Computer'))} />
        <Stack.Screen name="projects" options={pageOptions(t('Projects'))} />
        <Stack.Screen name="model-options" options={pageOptions(t('Options'))} />
        <Stack.Screen
          name="document"
          options={{ title: '', headerLeft: () => <BackOrCloseButton back onPress={leaveScreen} /> }}
        />
        <Stack.Screen name="file" options={pageOptions('')} />
      </Stack>
    </ModalSheet>
  )
}

/**
 * When space runs out, the name is shortened first, because the title doesn't shrink. The title's
 * limit of 80% reserves room for the name: in a row 200 wide, the title takes at most 160 and
 * leaves 40. The zero minWidth lets the row become narrower than its texts.
 */
const styles = StyleSheet.create({
  line: { flex: 1, flexDirection: 'row', minWidth: 0 },
  name: { flexShrink: 1 },
  title: { flexShrink: 0, maxWidth: '80%' },
})
