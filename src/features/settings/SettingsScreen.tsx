// First page of the settings: the account, the computer, a row for each setting, and a search.
import { useState } from 'react'
import { View } from 'react-native'
import { useConnection } from '@/features/connection/useConnection'
import { deleteDefaultModels } from '@/features/sessions/choice/defaultModels'
import { outgoingMessageManager } from '@/features/sessions/outgoingMessages'
import { FLOATING_SEARCH_FIELD_HEIGHT, FloatingSearchField } from '@/features/shell/frame/FloatingSearchField'
import { AppUpdateBanner } from '@/features/update/AppUpdateBanner'
import { useT } from '@/i18n'
import { ask, reportFailure } from '@/ui/dialogs/dialogQueue'
import { SettingsCard, SettingsNote } from '@/ui/settings/SettingsKit'
import { SettingsPage, SettingsRow } from '@/ui/settings/SettingsPage'
import { space } from '@/ui/theme/theme'
import { AccountCard } from './AccountCard'
import { PairedComputerCard } from './PairedComputerCard'
import { SettingsHomeRow } from './SettingsHomeRow'
import {
  matchesSearch,
  SETTINGS_HOME_ROWS,
  type SettingsSection,
  SIGN_OUT_SEARCH_KEYWORDS,
} from './settingRows'

/**
 * Filters the setting rows by the search text and groups the matches into one card per section, in
 * the order given here. While a search is active, the account, the computer and the update banner
 * are hidden, and sections without a match get no card. Signing out is not one of the setting
 * rows, so it is matched separately, and the note for an empty result appears when neither has a
 * match. The sign-out card asks first, then deletes this phone's data for the computer and ends
 * the connection.
 */
const SECTIONS: readonly SettingsSection[] = ['customize', 'phone', 'advanced']

export function SettingsScreen() {
  const t = useT()
  const [search, setSearch] = useState('')
  // Spaces around the text and its case do not matter: " Cam " becomes "cam". Text made of spaces
  // alone becomes empty and counts as no search, so the cards at the top stay visible.
  const query = search.trim().toLowerCase()
  // Matches against the translated label, so the user can search for the words on the screen.
  const matchingRows = SETTINGS_HOME_ROWS.filter(row => matchesSearch(query, t(row.label), row))
  const showsSignOut = matchesSearch(query, t('Sign out'), { keywords: SIGN_OUT_SEARCH_KEYWORDS })
  // Keeps an entry for a section without matches, because the key of each card is read from
  // SECTIONS by position.
  const sections = SECTIONS.map(section => matchingRows.filter(row => row.section === section))
  return (
    <View style={{ flex: 1 }}>
      <SettingsPage searchText={search}>
        <View style={{ gap: space.xxl, paddingBottom: FLOATING_SEARCH_FIELD_HEIGHT }}>
          {!query && <AccountCard />}
          {!query && <PairedComputerCard />}
          {!query && <AppUpdateBanner />}
          {sections.map(
            (rows, index) =>
              rows.length > 0 && (
                <SettingsCard key={SECTIONS[index]}>
                  {rows.map(row => (
                    <SettingsHomeRow key={row.label} row={row} />
                  ))}
                </SettingsCard>
              ),
          )}
          {showsSignOut && <SignOutCard />}
          {matchingRows.length === 0 && !showsSignOut && <SettingsNote>{t('Nothing matches.')}</SettingsNote>}
        </View>
      </SettingsPage>
      <FloatingSearchField value={search} onChangeText={setSearch} placeholder={t('Search settings')} />
    </View>
  )
}

/**
 * Asks before it signs out, because a new code is needed to return. The warning about unsent
 * messages and drafts is added if there are any for this computer, so that the dialog does not
 * announce a loss that will not happen.
 */
function SignOutCard() {
  const t = useT()
  const { signOut, computer, deviceKey } = useConnection()
  const confirmAndSignOut = async () => {
    const confirmed = await ask({
      title: t('Sign out?'),
      message: [
        t('This phone signs out of the computer. Use a new code to sign in again.'),
        ...(computer && outgoingMessageManager.hasUnsentMessagesOrDrafts(computer.id)
          ? [t('Unsent messages and drafts will be deleted.')]
          : []),
      ].join('\n\n'),
      confirm: t('Sign out'),
      destructive: true,
    })
    if (!confirmed) return
    // Messages and drafts are stored under the computer's id, the default models under its id and
    // the device key. Without a computer there is nothing to look up, and signing out goes ahead
    // anyway.
    if (computer) {
      outgoingMessageManager.deleteMessagesAndDrafts(computer.id)
      deleteDefaultModels(computer.id, deviceKey)
    }
    // The press handler does not wait for this function, so a failure has to be reported here or
    // the user would not hear of it.
    try {
      await signOut()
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
        onPress={() => void confirmAndSignOut()}
      />
    </SettingsCard>
  )
}
