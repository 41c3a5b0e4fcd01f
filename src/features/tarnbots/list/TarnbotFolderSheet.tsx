// Sheet to create or rename a conversation group, or to move a conversation to a group. In the code, these groups are
// called folders. A group chat is something else: a room.
import { useState } from 'react'
import { View } from 'react-native'
import { useTarnbotPrefs } from '@/features/roster/tarnbotPrefs'
import { useFieldDraft } from '@/features/sessions/fieldDrafts'
import { useT } from '@/i18n'
import {
  type TarnbotFolder,
  withConversationInFolder,
  withFolderRenamed,
  withNewFolder,
} from '@/tarn/tarnbots/tarnbotListPreferences'
import { FormField } from '@/ui/forms/FormField'
import { PillButton } from '@/ui/forms/PillButton'
import { haptics } from '@/ui/haptics'
import { ScrollView } from '@/ui/lists/ScrollView'
import { BackOrCloseButton } from '@/ui/navigation/BackOrCloseButton'
import { SettingsCard, SettingsChoiceRow } from '@/ui/settings/SettingsKit'
import { SettingsRow } from '@/ui/settings/SettingsPage'
import { BottomSheet } from '@/ui/sheets/BottomSheet'
import { space } from '@/ui/theme/theme'

/**
 * Runs one sheet for three tasks, where the mode decides between a name field and a list of
 * folders. A move can switch to the name field as well, through the creating flag in the form
 * state. Choices and names are written through updatePrefs. If a name is refused, the sheet stays
 * open with an error, otherwise it closes.
 */
export type FolderSheetMode =
  { kind: 'create' } | { kind: 'rename'; folder: TarnbotFolder } | { kind: 'move'; conversationKey: string }

/**
 * The help text below the field also mentions 60, so both have to change together.
 */
const MAX_NAME_CHARS = 60

interface TarnbotFolderSheetProps {
  /** Null while the sheet is closed. */
  mode: FolderSheetMode | null
  onClose: () => void
}

export function TarnbotFolderSheet({ mode, onClose }: TarnbotFolderSheetProps) {
  const t = useT()
  const [{ folders, folderByConversation }, updatePrefs] = useTarnbotPrefs()
  // The form remembers the mode it was filled for, so the next line can notice a new one.
  const [form, setForm] = useState({ mode, ...initialForm(mode) })
  // Resets the form during rendering, so the field doesn't show the name of the folder that was
  // renamed before. Modes are compared by identity: the parent has to keep the same object while
  // the sheet is open, or typed text is lost. Null is skipped, so closing leaves the form as it
  // is.
  if (mode && mode !== form.mode) setForm({ mode, ...initialForm(mode) })
  const { isTaken, creating } = form
  // The name of a new folder is kept apart from the form, so a reset of the form doesn't clear it.
  // Creating and moving share this draft, while a rename uses form.name.
  const [newName, setNewName] = useFieldDraft('new conversation group')
  const name = mode?.kind === 'rename' ? form.name : newName

  const conversationKey = mode?.kind === 'move' ? mode.conversationKey : undefined
  // True for a null mode too. In a move it becomes true only after the user chose to create a
  // group.
  const isNaming = mode?.kind !== 'move' || creating
  // The keyboard's done key calls this as well, past the disabled button, so a blank name is
  // checked again here. In a move, conversationKey goes into the same update that creates the
  // folder. In create mode it is undefined.
  const submit = () => {
    if (!mode || !name.trim()) return
    const done = updatePrefs(prefs =>
      mode.kind === 'rename'
        ? withFolderRenamed(prefs, mode.folder.id, name)
        : (withNewFolder(prefs, name, Date.now(), conversationKey)?.prefs ?? null),
    )
    // Nothing was saved. The typed name stays in the field, and the error is shown until the next
    // edit clears isTaken.
    if (!done) return setForm({ ...form, isTaken: true })
    if (mode.kind !== 'rename') setNewName('')
    haptics.success()
    onClose()
  }
  // Returns the press handler for one row of the list. Null stands for the choice "Ungrouped".
  const moveToFolder = (folderId: string | null) => () => {
    haptics.selection()
    if (conversationKey) updatePrefs(prefs => withConversationInFolder(prefs, conversationKey, folderId))
    onClose()
  }
  // Object.hasOwn ignores inherited properties, so a key such as "constructor" can't match by
  // accident. A conversation without an entry gives undefined, which selects "Ungrouped".
  const currentFolderId =
    conversationKey && Object.hasOwn(folderByConversation, conversationKey)
      ? folderByConversation[conversationKey]
      : undefined
  return (
    <BottomSheet
      open={mode !== null}
      onClose={onClose}
      maxHeight="72%"
      title={
        mode?.kind === 'rename'
          ? t('Rename conversation group')
          : isNaming
            ? t('New conversation group')
            : t('Move to conversation group')
      }
      headerLeft={
        <BackOrCloseButton
          back={creating}
          onPress={() => {
            // Goes back to the list of folders and drops the error, so it isn't there when the
            // name field opens again.
            if (creating) setForm({ ...form, creating: false, isTaken: false })
            else onClose()
          }}
        />
      }
      headerRight={
        isNaming && (
          <PillButton
            variant="strong"
            label={mode?.kind === 'rename' ? t('Save') : t('Create')}
            disabled={!name.trim()}
            onPress={submit}
          />
        )
      }
    >
      <ScrollView style={{ flexGrow: 0 }} contentContainerStyle={{ padding: space.xl }}>
        {isNaming ? (
          <FormField
            label={t('Conversation group name')}
            title=""
            placeholder={t('Conversation group name')}
            value={name}
            onChangeText={typed => {
              // form.name follows the typing in every mode but is read only for a rename, so a new
              // name has to go into the draft too.
              if (mode?.kind !== 'rename') setNewName(typed)
              setForm({ ...form, name: typed, isTaken: false })
            }}
            maxLength={MAX_NAME_CHARS}
            returnKeyType="done"
            onSubmitEditing={submit}
            autoFocus
            prose
            help={t('Choose a unique name, up to 60 characters.')}
            error={isTaken ? t('A folder with that name already exists.') : undefined}
          />
        ) : (
          <View style={{ gap: space.lg }}>
            <SettingsCard radio label={t('Move to conversation group')}>
              <SettingsChoiceRow
                icon="circle"
                label={t('Ungrouped')}
                selected={!currentFolderId}
                onPress={moveToFolder(null)}
              />
              {folders.map(({ id, name: label }) => (
                <SettingsChoiceRow
                  key={id}
                  icon="folder"
                  label={label}
                  selected={currentFolderId === id}
                  onPress={moveToFolder(id)}
                />
              ))}
            </SettingsCard>
            <SettingsCard>
              <SettingsRow
                icon="add"
                label={t('New conversation group')}
                showChevron={false}
                onPress={() => {
                  haptics.selection()
                  setForm({ ...form, creating: true })
                }}
              />
            </SettingsCard>
          </View>
        )}
      </ScrollView>
    </BottomSheet>
  )
}

const initialForm = (mode: FolderSheetMode | null) => ({
  name: mode?.kind === 'rename' ? mode.folder.name : '',
  isTaken: false,
  /** True while the user creates a new group to move the conversation to. */
  creating: false,
})
