// The settings' home: the computer, every setting as a row, and a search through them.
import { useRouter } from 'expo-router'
import { useState } from 'react'
import { View } from 'react-native'
import { useConnection } from '@/features/connection/useConnection'
import { forgetDefaults } from '@/features/sessions/choice/defaultModels'
import { outgoing } from '@/features/sessions/outgoing'
import { FloatingSearch, SEARCH_BAND } from '@/features/shell/frame/FloatingSearch'
import { AppUpdateBanner } from '@/features/update/AppUpdateBanner'
import { useT } from '@/i18n'
import { ask, reportFailure } from '@/ui/dialogs/dialogQueue'
import { fromHere } from '@/ui/navigation/fromHere'
import { SettingsCard, SettingsNote } from '@/ui/settings/SettingsKit'
import { SettingsPage, SettingsRow } from '@/ui/settings/SettingsPage'
import { space } from '@/ui/theme/theme'
import { AccountCard } from './AccountCard'
import { ComputerCard } from './ComputerCard'
import { HomeRow } from './HomeRow'
import { matches, SETTING_ROWS, type Section, SIGN_OUT_WORDS } from './settingRows'

const SECTIONS: readonly Section[] = ['customize', 'phone', 'advanced']

export function SettingsScreen() {
  const t = useT()
  const [search, setSearch] = useState('')
  const query = search.trim().toLowerCase()
  const found = SETTING_ROWS.filter(row => matches(query, t(row.label), row))
  const findsSignOut = matches(query, t('Sign out'), { words: SIGN_OUT_WORDS })
  const sections = SECTIONS.map(section => found.filter(row => row.section === section))
  return (
    <View style={{ flex: 1 }}>
      <SettingsPage>
        <View style={{ gap: space.xxl, paddingBottom: SEARCH_BAND }}>
          {!query && <AccountCard />}
          {!query && <ComputerCard />}
          {!query && <AppUpdateBanner />}
          {sections.map(
            (rows, index) =>
              rows.length > 0 && (
                <SettingsCard key={SECTIONS[index]}>
                  {rows.map(row => (
                    <HomeRow key={row.label} row={row} />
                  ))}
                </SettingsCard>
              ),
          )}
          {findsSignOut && <SignOut />}
          {found.length === 0 && !findsSignOut && <SettingsNote>{t('Nothing matches.')}</SettingsNote>}
        </View>
      </SettingsPage>
      <FloatingSearch value={search} onChangeText={setSearch} placeholder={t('Search settings')} />
    </View>
  )
}

function SignOut() {
  const t = useT()
  const router = useRouter()
  const { signOut, computer, deviceKey } = useConnection()
  const leave = async () => {
    const confirmed = await ask({
      title: t('Sign out?'),
      message: [
        t('This phone signs out of the computer. Use a new code to sign in again.'),
        ...(computer && outgoing.hasUnsent(computer.id)
          ? [t('Unsent messages and drafts will be deleted.')]
          : []),
      ].join('\n\n'),
      confirm: t('Sign out'),
      destructive: true,
    })
    if (!confirmed) return
    const goOn = fromHere()
    if (computer) outgoing.forgetComputer(computer.id)
    forgetDefaults(deviceKey)
    try {
      await signOut()
      goOn(() => router.dismissTo('/'))
    } catch (failure) {
      reportFailure(t('Could not sign out'), failure)
    }
  }
  return (
    <SettingsCard>
      <SettingsRow
        destructive
        icon="computerOff"
        label={t('Sign out')}
        showChevron={false}
        onPress={() => void leave()}
      />
    </SettingsCard>
  )
}
