// A Tarnbot's name, face and mind. Every change goes to the computer by itself.
import { router } from 'expo-router'
import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { ActivityIndicator, View } from 'react-native'
import { Missing } from '@/features/connection/Missing'
import { useConnected } from '@/features/connection/useConnection'
import { useOffline } from '@/features/connection/useConnectionLine'
import { FacePicker } from '@/features/roster/faces/FacePicker'
import { TarnbotAvatar } from '@/features/roster/TarnbotAvatar'
import { EditedForm } from '@/features/sessions/editedForm'
import { useEditedForm } from '@/features/sessions/useEditedForm'
import { useInWorkspace } from '@/features/sessions/useWorkspace'
import { getLanguage, useT } from '@/i18n'
import { useComposition } from '@/platform/composition'
import type { Tarnbot, TarnbotChanges } from '@/tarn/adapter/records'
import { systemClock } from '@/tarn/clock'
import { TARNBOT_NAME_MAX } from '@/tarn/tarnbots/configuration'
import { tarnbotInk } from '@/tarn/tarnbots/faces'
import { ProviderLogo } from '@/ui/artwork/ProviderLogo'
import { useAddressParams } from '@/ui/navigation/useAddressParams'
import { SettingsCard, SettingsHeading, SettingsNote } from '@/ui/settings/SettingsKit'
import { SettingsPage, SettingsRow } from '@/ui/settings/SettingsPage'
import { AppTextInput, type TextInputHandle } from '@/ui/text/AppTextInput'
import { sizes, space, useColors } from '@/ui/theme/theme'
import { useStableCallback } from '@/ui/useStableCallback'
import { alertFailure } from '../texts'
import { useTarnbot } from '../useTarnbot'
import { offlineLook } from './offlineLook'
import { MissingTarnbot } from './ProfilePieces'
import { useTarnbotModel } from './useTarnbotModel'
import { useTarnbotProfile } from './useTarnbotProfile'

export function EditTarnbotScreen() {
  const { tarnbotId = '' } = useAddressParams<{ tarnbotId?: string }>()
  const tarnbot = useTarnbot(tarnbotId)
  return tarnbot ? <EditPage key={tarnbotId} tarnbot={tarnbot} /> : <MissingTarnbot />
}

function EditPage({ tarnbot }: { tarnbot: Tarnbot }) {
  const t = useT()
  const colors = useColors()
  const offline = useOffline()
  const { id: tarnbotId, mascot: face } = tarnbot
  const { data: profile, error, refresh } = useTarnbotProfile(tarnbotId)
  const { model, harness } = useTarnbotModel(tarnbot)
  // Undefined leaves what the computer says.
  const [picked, setPicked] = useState<string | null>()
  const color = picked === undefined ? (profile?.color ?? null) : picked

  const editTarnbot = useInWorkspace(workspace => workspace.editTarnbot)
  const edit = useStableCallback(async (changes: TarnbotChanges) => {
    try {
      await editTarnbot(tarnbot, changes)
      await refresh()
      return true
    } catch (failure) {
      alertFailure(failure)
      return false
    } finally {
      // A colour that was picked since stays.
      setPicked(now => (now === changes.color ? undefined : now))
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
      <NameField name={tarnbot.name} offline={offline} onName={name => edit({ name })} />
      <SettingsHeading>{t('Face and colour')}</SettingsHeading>
      {profile ? (
        <FacePicker
          face={face}
          color={color}
          disabled={offline}
          onFace={mascot => void edit({ mascot })}
          onColor={next => {
            setPicked(next)
            void edit({ color: next })
          }}
        />
      ) : error ? (
        <Missing reason={error} onRetry={refresh} />
      ) : (
        <ActivityIndicator color={colors.muted} />
      )}
      <SettingsHeading>{t('Mind')}</SettingsHeading>
      <View {...offlineLook(offline)}>
        <SettingsCard>
          <SettingsRow icon="sparkle" label={t('Soul')} onPress={openFile('soul')} />
          <SettingsRow icon="note" label={t('Notes for it')} onPress={openFile('memory')} />
        </SettingsCard>
      </View>
      <SettingsNote>{t('Soul defines identity; notes add context.')}</SettingsNote>
      <SettingsHeading>{t('Model')}</SettingsHeading>
      <View {...offlineLook(offline)}>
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
  /** Resolves to whether the computer took it. */
  onName: (name: string) => Promise<boolean>
}

/** A name goes out when the typing rests, when the field is left, and when the page closes. */
const PAUSE_MS = 700
/** Phones don't tell that a Chinese name is still being put together from its sounds. */
const isSound = (name: string) => SPELT_BY_SOUND[getLanguage()] && /[a-z]$/i.test(name)
const SPELT_BY_SOUND = { en: false, zh: true }
const TITLES = new Map([['name', 'Name']] as const)

function NameField({ name, offline, onName }: NameFieldProps) {
  const t = useT()
  // It goes out again once it is typed anew: the dialog that tells of it takes the focus, and the field is left.
  const refused = useRef<{ typed: string; over: string } | null>(null)
  const connected = useConnected()
  // What only didn't get through may go out again over the next link.
  useEffect(() => {
    if (connected) refused.current = null
  }, [connected])
  const send = useStableCallback(async (typed: string) => {
    if (typed === name) return true
    if (typed === refused.current?.typed && name === refused.current.over) return false
    const isTaken = await onName(typed)
    refused.current = isTaken ? null : { typed, over: name }
    return isTaken
  })
  const [form] = useState(
    () =>
      new EditedForm<{ name: string }>({
        send: async changes => send(changes.name?.trim() ?? ''),
        typed: ['name'],
      }),
  )
  const known = useMemo(() => ({ name }), [name])
  const { touched, shown, save } = useEditedForm(form, { known, titles: TITLES })
  const typed = touched.name
  const rest = useStableCallback(save)
  const input = useRef<TextInputHandle>(null)
  const [isComposed, setComposed] = useState(false)
  const compose = useCallback(() => setComposed(true), [])
  const endComposing = useCallback(() => setComposed(false), [])
  useComposition(input, compose, endComposing)
  useEffect(() => {
    if (typed?.trim() && !isComposed && !isSound(typed)) return systemClock.after(PAUSE_MS, rest)
  }, [typed, isComposed, rest])
  useEffect(
    () => () => {
      if (form.snapshot().touched.name?.trim()) void form.save()
      else form.choose('name', false)
    },
    [form],
  )
  return (
    <View {...offlineLook(offline)}>
      <SettingsCard>
        <AppTextInput
          ref={input}
          value={shown.name ?? name}
          onChangeText={next => {
            refused.current = null
            form.touch({ name: next })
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
