// Form for a new coordinated project: its name, its appearance and what it is for.

import { Stack } from 'expo-router'
import { HeaderHeightContext } from 'expo-router/react-navigation'
import { useContext, useRef, useState } from 'react'
import { Pressable, View } from 'react-native'
import { useConnection } from '@/features/connection/useConnection'
import { useFormDraft } from '@/features/sessions/formDrafts'
import { useSaveUntilUnchanged } from '@/features/sessions/saveUntilUnchanged'
import { openConversationFromPage } from '@/features/shell/chatNavigation'
import { PAGE_FOOTER_HEIGHT, PageFooter } from '@/features/shell/frame/PageFooter'
import { useT } from '@/i18n'
import { KEYBOARD_DISMISS_MODE } from '@/platform/keyboardDismissMode'
import { nullable, optional, record, text } from '@/tarn/shapes/shapes'
import { TARNBOT_INSTRUCTIONS_MAX, TARNBOT_NAME_MAX } from '@/tarn/tarnbots/agentConfigRequestInputs'
import { reportFailure, tell } from '@/ui/dialogs/dialogQueue'
import { FormField } from '@/ui/forms/FormField'
import { PrimaryButton } from '@/ui/forms/PrimaryButton'
import { haptics } from '@/ui/haptics'
import { KeyboardAvoidScroll } from '@/ui/keyboard/KeyboardAvoid'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { guardNavigation } from '@/ui/navigation/navigateIfStillOnPage'
import { PRESSED_STYLE } from '@/ui/pressedStyle'
import { ProjectGlyph } from '@/ui/projects/ProjectGlyph'
import { androidBackHeader } from '@/ui/settings/androidBackHeader'
import { SETTINGS_PAGE_COLUMN_STYLE } from '@/ui/settings/SettingsPage'
import type { TextInputHandle } from '@/ui/text/AppTextInput'
import { sizes, space } from '@/ui/theme/theme'
import { useOneAtATime } from '@/ui/useOneAtATime'
import { ProjectIconColorPickerModal } from '../appearance/ProjectIconColorPickerModal'
import { type NewHubForm, updateNewHub } from './updateNewHub'

/**
 * Describes the stored draft to `useFormDraft`. Its fields must stay in step with `NewHubForm` and
 * `EMPTY_FORM`. Icon and color may be null, which stands for no choice.
 */
const hubFormShape = record({
  name: optional(text),
  instructions: optional(text),
  icon: nullable(text),
  color: nullable(text),
})
/**
 * The form starts with an icon but without a color, so an untouched appearance still sends `icon:
 * 'layers'` when the project is created.
 */
const EMPTY_FORM: NewHubForm = {
  name: '',
  instructions: '',
  icon: 'layers',
  color: null,
}

/**
 * Edits go through `change` into the draft, and the button runs `create`, which saves the form,
 * drops the draft and opens the chat of the new project. The button stays disabled while the name
 * is blank or only spaces.
 */
export function NewHubScreen() {
  const t = useT()
  const { command, refresh } = useConnection()
  const { form, change, removeSent } = useFormDraft('new project', hubFormShape, EMPTY_FORM)
  const { name, instructions, icon, color } = form
  // Passed as one object to both the glyph and the picker, so the preview matches what the picker
  // has selected. The picker hands its choice straight to `change`.
  const appearance = { icon, color }
  const [isPickerOpen, setIsPickerOpen] = useState(false)
  const { busy, run } = useOneAtATime()
  const instructionsField = useRef<TextInputHandle>(null)
  const headerHeight = useContext(HeaderHeightContext) ?? 0

  // Takes a function instead of the form itself, so that the current values can be read after a
  // save and not just those from before it.
  const saveForm = useSaveUntilUnchanged(() => form)
  /**
   * The project that was already created, and the values that were saved. Saving again changes this project instead of
   * creating another one.
   */
  const createdHub = useRef<{ hubId: string; form: NewHubForm }>(null)

  // Works only with the form it is given, not with the one on screen, which can change while a
  // request is running. The first successful call creates the project, and later calls update it.
  const save = async (form: NewHubForm) => {
    const { name, instructions, icon, color } = form
    if (createdHub.current) {
      // The update gets the project together with the values stored last, and the new form to
      // compare them with. These are replaced only after it succeeds. If it throws, the old values
      // stay, and the next attempt starts from them again.
      await updateNewHub(command, createdHub.current, form)
      createdHub.current.form = form
      return
    }
    // Leaves out an icon or color that isn't set instead of sending null. With the name " Season "
    // and the initial appearance, this gives the name "Season", the instructions and the icon
    // "layers", but no color.
    const params = { name: name.trim(), instructions, ...(icon && { icon }), ...(color && { color }) }
    // If this throws, `createdHub` stays null, and the next attempt creates the project. Once it
    // is set, another attempt no longer does.
    const { hubId, isAsWished } = await command('projectHubs.create', params)
    // The computer may create the project without its icon and color. Store them as null, so that the next save sends
    // them again.
    createdHub.current = { hubId, form: isAsWished ? form : { ...form, icon: null, color: null } }
  }
  const create = async () => {
    // Must come before the first `await`, while the user is certain to be on this page. Leaving
    // and opening the chat depend on it, so a slow save doesn't pull the user away from another
    // page.
    const ifStillHere = guardNavigation()
    const saved = await saveForm(save)
    if (!saved || !createdHub.current) return
    const { hubId, form } = createdHub.current
    // Compares the objects, not their contents. `save` stores the very form it was given, unless
    // the computer left out the appearance. Then it stores a copy with icon and color set to null,
    // and the comparison fails. A later successful update stores the given form again, so no
    // message is shown.
    const isAppearanceSaved = form === saved
    // Cleared only after its values were read above. Otherwise another save from this screen would
    // change the finished project instead of creating a new one.
    createdHub.current = null
    // Gets the form that was saved, not the one on screen, so that the draft is matched against
    // what was really sent.
    removeSent(saved)
    await refresh()
    haptics.success()
    // The form is left first and the chat opened after it, so that going back from the chat
    // doesn't return to the finished form.
    ifStillHere(() => {
      leaveScreen()
      openConversationFromPage({ pathname: '/hub-chat/[hubId]', params: { hubId } })
    })
    // Stands outside the navigation guard, because the user should learn of the missing appearance
    // even after leaving the page.
    if (!isAppearanceSaved)
      tell(
        t('Some changes weren’t saved'),
        t(
          'The project was created, but without the appearance you chose. Choose it again in the project settings.',
        ),
      )
  }
  // If the create request fails, `createdHub` is null and the title says that the project couldn't
  // be created. If an update of the created project fails, it is set, and the title speaks of the
  // settings instead.
  const reportSaveFailure = (failure: unknown) =>
    reportFailure(
      createdHub.current ? t('Couldn’t save project settings') : t('Couldn’t create the project'),
      failure,
    )
  const title = t('New project (coordinated)')
  return (
    <View style={{ flex: 1 }}>
      <Stack.Screen options={{ title, ...androidBackHeader(title) }} />
      <KeyboardAvoidScroll
        style={{ flex: 1 }}
        contentContainerStyle={{
          ...SETTINGS_PAGE_COLUMN_STYLE,
          gap: space.xxl,
          paddingTop: headerHeight + space.xl,
          paddingBottom: space.xl,
        }}
        bottomOffset={PAGE_FOOTER_HEIGHT}
        keyboardDismissMode={KEYBOARD_DISMISS_MODE}
        showsVerticalScrollIndicator={false}
      >
        <View style={{ flexDirection: 'row', alignItems: 'flex-end', gap: space.lg }}>
          <Pressable
            role="button"
            aria-label={t('Project appearance')}
            onPress={() => {
              haptics.selection()
              setIsPickerOpen(true)
            }}
            style={({ pressed }) => pressed && PRESSED_STYLE}
          >
            <ProjectGlyph {...appearance} size={sizes.row} />
          </Pressable>
          <View style={{ flex: 1 }}>
            <FormField
              label={t('Name')}
              placeholder={t('Name your project')}
              value={name}
              onChangeText={name => change({ name })}
              maxLength={TARNBOT_NAME_MAX}
              returnKeyType="next"
              onSubmitEditing={() => instructionsField.current?.focus()}
              autoFocus
              prose
            />
          </View>
        </View>
        <FormField
          inputRef={instructionsField}
          label={t('What are you working on?')}
          value={instructions}
          onChangeText={instructions => change({ instructions })}
          maxLength={TARNBOT_INSTRUCTIONS_MAX}
          lines={6}
          prose
        />
      </KeyboardAvoidScroll>
      <PageFooter>
        <PrimaryButton
          tall
          label={t('Create project')}
          busy={busy}
          disabled={!name.trim()}
          onPress={() => void run(reportSaveFailure, create)}
        />
      </PageFooter>
      <ProjectIconColorPickerModal
        {...appearance}
        open={isPickerOpen}
        onSelect={change}
        onClose={() => setIsPickerOpen(false)}
      />
    </View>
  )
}
