// Says what a new coordinated project is called, how it looks and what it is for.

import { Stack } from 'expo-router'
import { HeaderHeightContext } from 'expo-router/react-navigation'
import { useContext, useRef, useState } from 'react'
import { Pressable, View } from 'react-native'
import { useConnection } from '@/features/connection/useConnection'
import { useKeptForm } from '@/features/sessions/keptForms'
import { useSaveNewest } from '@/features/sessions/saveNewest'
import { FOOT_ROOM, PageFoot } from '@/features/shell/frame/PageFoot'
import { openConversationFromPage } from '@/features/shell/navigate'
import { useT } from '@/i18n'
import { dismissByDrag } from '@/platform/dismissByDrag'
import { nullable, optional, record, text } from '@/tarn/shapes/shapes'
import { TARNBOT_INSTRUCTIONS_MAX, TARNBOT_NAME_MAX } from '@/tarn/tarnbots/configuration'
import { reportFailure, tell } from '@/ui/dialogs/dialogQueue'
import { FormField } from '@/ui/forms/FormField'
import { PrimaryButton } from '@/ui/forms/PrimaryButton'
import { haptics } from '@/ui/haptics'
import { KeyboardAvoidScroll } from '@/ui/keyboard/KeyboardAvoid'
import { fromHere } from '@/ui/navigation/fromHere'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { PRESSED } from '@/ui/pressed'
import { ProjectGlyph } from '@/ui/projects/ProjectGlyph'
import { androidBackHeader } from '@/ui/settings/androidBackHeader'
import { PAGE_COLUMN } from '@/ui/settings/SettingsPage'
import type { TextInputHandle } from '@/ui/text/AppTextInput'
import { sizes, space } from '@/ui/theme/theme'
import { useOneAtATime } from '@/ui/useOneAtATime'
import { ProjectIconColorPickerModal } from '../appearance/ProjectIconColorPickerModal'
import { changeNewHub, type NewHub } from './newHub'

const hubShape = record({
  name: optional(text),
  instructions: optional(text),
  icon: nullable(text),
  color: nullable(text),
})
const NEW_HUB: NewHub = {
  name: '',
  instructions: '',
  icon: 'layers',
  color: null,
}

export function NewHubScreen() {
  const t = useT()
  const { command, refresh } = useConnection()
  const { form, change, takeSent } = useKeptForm('new project', hubShape, NEW_HUB)
  const { name, instructions, icon, color } = form
  const look = { icon, color }
  const [choosing, setChoosing] = useState(false)
  const { busy, run } = useOneAtATime()
  const instructionsField = useRef<TextInputHandle>(null)
  const headerHeight = useContext(HeaderHeightContext) ?? 0

  const saveForm = useSaveNewest(() => form)
  /** The project, once it is there: all that is saved later is changed in it. */
  const made = useRef<{ hubId: string; form: NewHub }>(null)

  const save = async (form: NewHub) => {
    const { name, instructions, icon, color } = form
    if (made.current) {
      await changeNewHub(command, made.current, form)
      made.current.form = form
      return
    }
    const wanted = { name: name.trim(), instructions, ...(icon && { icon }), ...(color && { color }) }
    const { hubId, isAsWished } = await command('projectHubs.create', wanted)
    // A look that didn't take is set by the next saving, if there is one.
    made.current = { hubId, form: isAsWished ? form : { ...form, icon: null, color: null } }
  }
  const create = async () => {
    const goOn = fromHere()
    const saved = await saveForm(save)
    if (!saved || !made.current) return
    const { hubId, form } = made.current
    const isAsWished = form === saved
    made.current = null
    takeSent(saved)
    await refresh()
    haptics.success()
    goOn(() => {
      leaveScreen()
      openConversationFromPage({ pathname: '/hub-chat/[hubId]', params: { hubId } })
    })
    if (!isAsWished)
      tell(
        t('Some changes weren’t saved'),
        t(
          'The project was created, but without the appearance you chose. Choose it again in the project settings.',
        ),
      )
  }
  const sayFailure = (failure: unknown) =>
    reportFailure(
      made.current ? t('Couldn’t save project settings') : t('Couldn’t create the project'),
      failure,
    )
  const title = t('New project (coordinated)')
  return (
    <View style={{ flex: 1 }}>
      <Stack.Screen options={{ title, ...androidBackHeader(title) }} />
      <KeyboardAvoidScroll
        style={{ flex: 1 }}
        contentContainerStyle={{
          ...PAGE_COLUMN,
          gap: space.xxl,
          paddingTop: headerHeight + space.xl,
          paddingBottom: space.xl,
        }}
        bottomOffset={FOOT_ROOM}
        keyboardDismissMode={dismissByDrag}
        showsVerticalScrollIndicator={false}
      >
        <View style={{ flexDirection: 'row', alignItems: 'flex-end', gap: space.lg }}>
          <Pressable
            role="button"
            aria-label={t('Project appearance')}
            onPress={() => {
              haptics.selection()
              setChoosing(true)
            }}
            style={({ pressed }) => pressed && PRESSED}
          >
            <ProjectGlyph {...look} size={sizes.row} />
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
      <PageFoot>
        <PrimaryButton
          tall
          label={t('Create project')}
          busy={busy}
          disabled={!name.trim()}
          onPress={() => void run(sayFailure, create)}
        />
      </PageFoot>
      <ProjectIconColorPickerModal
        {...look}
        open={choosing}
        onSelect={change}
        onClose={() => setChoosing(false)}
      />
    </View>
  )
}
