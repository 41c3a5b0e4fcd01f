// Page to edit a Tarnbot's name, face, notes and model. Every change is saved automatically.
import { router } from 'expo-router'
import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { ActivityIndicator, View } from 'react-native'
import { MissingContentNotice } from '@/features/connection/MissingContentNotice'
import { useIsComputerConnected } from '@/features/connection/useConnection'
import { useOffline } from '@/features/connection/useConnectionLine'
import { FacePicker } from '@/features/roster/faces/FacePicker'
import { TarnbotAvatar } from '@/features/roster/TarnbotAvatar'
import { EditableFormStore } from '@/features/sessions/editableFormStore'
import { useEditableForm } from '@/features/sessions/useEditableForm'
import { useWorkspaceSelector } from '@/features/sessions/useWorkspace'
import { getLanguage, useT } from '@/i18n'
import { useComposition } from '@/platform/composition'
import type { Tarnbot, TarnbotSettingsChanges } from '@/tarn/adapter/workspaceCatalog'
import { systemClock } from '@/tarn/clock'
import { TARNBOT_NAME_MAX } from '@/tarn/tarnbots/agentConfigRequestInputs'
import { tarnbotInk } from '@/tarn/tarnbots/tarnbotAvatarsAndColors'
import { ProviderLogo } from '@/ui/artwork/ProviderLogo'
import { useRouteParams } from '@/ui/navigation/useRouteParams'
import { SettingsCard, SettingsHeading, SettingsNote } from '@/ui/settings/SettingsKit'
import { SettingsPage, SettingsRow } from '@/ui/settings/SettingsPage'
import { AppTextInput, type TextInputHandle } from '@/ui/text/AppTextInput'
import { sizes, space, useColors } from '@/ui/theme/theme'
import { useStableCallback } from '@/ui/useStableCallback'
import { alertFailure } from '../tarnbotTexts'
import { useTarnbot } from '../useTarnbot'
import { disabledWhileOfflineProps } from './disabledWhileOfflineProps'
import { MissingTarnbotPage } from './ProfilePlaceholders'
import { useTarnbotModel } from './useTarnbotModel'
import { useTarnbotProfile } from './useTarnbotProfile'

export function EditTarnbotScreen() {
  const { tarnbotId = '' } = useRouteParams<{ tarnbotId?: string }>()
  const tarnbot = useTarnbot(tarnbotId)
  return tarnbot ? <EditPage key={tarnbotId} tarnbot={tarnbot} /> : <MissingTarnbotPage />
}

function EditPage({ tarnbot }: { tarnbot: Tarnbot }) {
  const t = useT()
  const colors = useColors()
  const offline = useOffline()
  const { id: tarnbotId, mascot: face } = tarnbot
  const { data: profile, error, refresh } = useTarnbotProfile(tarnbotId)
  const { model, harness } = useTarnbotModel(tarnbot)
  // The color that the user has just picked. Undefined shows the color from the computer.
  const [pickedColor, setPickedColor] = useState<string | null>()
  const color = pickedColor === undefined ? (profile?.color ?? null) : pickedColor

  const editTarnbot = useWorkspaceSelector(workspace => workspace.editTarnbot)
  const edit = useStableCallback(async (changes: TarnbotSettingsChanges) => {
    try {
      await editTarnbot(tarnbot, changes)
      await refresh()
      return true
    } catch (failure) {
      alertFailure(failure)
      return false
    } finally {
      // Keep a color that the user has picked after this request was sent.
      setPickedColor(now => (now === changes.color ? undefined : now))
    }
  })
  const openFile = (file: string) => () =>
    router.push({ pathname: '/tarnbot-profile/[tarnbotId]/file', params: { tarnbotId, file } })
  return (
    <SettingsPage>
      <View style={{ alignItems: 'center', paddingTop: space.md }}>
        <TarnbotAvatar
          icon={face}
          color={profile ? tarnbotInk(face, color) : tarnbot.color}
          size={88}
          cutout={colors.sheet}
        />
      </View>
      <SettingsHeading>{t('Name')}</SettingsHeading>
      <NameField name={tarnbot.name} offline={offline} onSave={name => edit({ name })} />
      <SettingsHeading>{t('Face and colour')}</SettingsHeading>
      {profile ? (
        <FacePicker
          face={face}
          color={color}
          disabled={offline}
          onFace={mascot => void edit({ mascot })}
          onColor={next => {
            setPickedColor(next)
            void edit({ color: next })
          }}
        />
      ) : error ? (
        <MissingContentNotice reason={error} onRetry={refresh} />
      ) : (
        <ActivityIndicator color={colors.muted} />
      )}
      <SettingsHeading>{t('Mind')}</SettingsHeading>
      <View {...disabledWhileOfflineProps(offline)}>
        <SettingsCard>
          <SettingsRow icon="sparkle" label={t('Soul')} onPress={openFile('soul')} />
          <SettingsRow icon="note" label={t('Notes for it')} onPress={openFile('memory')} />
        </SettingsCard>
      </View>
      <SettingsNote>{t('Soul defines identity; notes add context.')}</SettingsNote>
      <SettingsHeading>{t('Model')}</SettingsHeading>
      <View {...disabledWhileOfflineProps(offline)}>
        <SettingsCard>
          <SettingsRow
            icon={harness ? <ProviderLogo harness={harness} size={18} /> : 'sparkle'}
            label={model || t('Choose a model')}
            onPress={() =>
              router.push({ pathname: '/tarnbot-profile/[tarnbotId]/model', params: { tarnbotId } })
            }
          />
        </SettingsCard>
      </View>
    </SettingsPage>
  )
}

interface NameFieldProps {
  name: string
  offline: boolean
  /** Resolves to false if the computer hasn't accepted the name. */
  onSave: (name: string) => Promise<boolean>
}

/**
 * Delay between the last keystroke and saving the name. It is also saved when the field loses the focus and when the
 * page closes.
 */
const SAVE_DELAY_MS = 700
/**
 * Chinese names are typed in Latin letters (pinyin), which the keyboard then converts. A name that ends in a Latin
 * letter may not have been converted yet.
 */
const isUnfinishedPinyin = (name: string) => HAS_PHONETIC_INPUT[getLanguage()] && /[a-z]$/i.test(name)
const HAS_PHONETIC_INPUT = { en: false, zh: true }
const FIELD_TITLES = new Map([['name', 'Name']] as const)

function NameField({ name, offline, onSave }: NameFieldProps) {
  const t = useT()
  // The last name that the computer has refused. Don't send it again until the user edits it: the error dialog takes
  // the focus from the field, which would save the name again.
  const lastRefusal = useRef<{ typed: string; savedName: string } | null>(null)
  const connected = useIsComputerConnected()
  // The request may have failed only because of the connection, so the same name may be sent again after a reconnect.
  useEffect(() => {
    if (connected) lastRefusal.current = null
  }, [connected])
  const send = useStableCallback(async (typed: string) => {
    if (typed === name) return true
    if (typed === lastRefusal.current?.typed && name === lastRefusal.current.savedName) return false
    const isAccepted = await onSave(typed)
    lastRefusal.current = isAccepted ? null : { typed, savedName: name }
    return isAccepted
  })
  const [form] = useState(
    () =>
      new EditableFormStore<{ name: string }>({
        send: async changes => send(changes.name?.trim() ?? ''),
        textFields: ['name'],
      }),
  )
  const savedValues = useMemo(() => ({ name }), [name])
  const { touched, shown, save } = useEditableForm(form, { savedValues, titles: FIELD_TITLES })
  const typed = touched.name
  const saveName = useStableCallback(save)
  const input = useRef<TextInputHandle>(null)
  const [isComposing, setIsComposing] = useState(false)
  const startComposing = useCallback(() => setIsComposing(true), [])
  const endComposing = useCallback(() => setIsComposing(false), [])
  useComposition(input, startComposing, endComposing)
  useEffect(() => {
    if (typed?.trim() && !isComposing && !isUnfinishedPinyin(typed))
      return systemClock.after(SAVE_DELAY_MS, saveName)
  }, [typed, isComposing, saveName])
  useEffect(
    () => () => {
      if (form.snapshot().touched.name?.trim()) void form.save()
      // An empty name isn't saved, so discard it.
      else form.resolveConflict('name', false)
    },
    [form],
  )
  return (
    <View {...disabledWhileOfflineProps(offline)}>
      <SettingsCard>
        <AppTextInput
          ref={input}
          value={shown.name ?? name}
          onChangeText={next => {
            lastRefusal.current = null
            form.edit({ name: next })
          }}
          onBlur={() => {
            if (typed?.trim()) save()
          }}
          editable={!offline}
          maxLength={TARNBOT_NAME_MAX}
          placeholder={t('Name')}
          accessibilityLabel={t('Name')}
          returnKeyType="done"
          style={{ minHeight: sizes.row, paddingHorizontal: space.xl, outlineWidth: 0 }}
        />
      </SettingsCard>
    </View>
  )
}
