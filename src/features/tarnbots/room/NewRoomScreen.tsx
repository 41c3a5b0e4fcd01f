// Who is in a group chat: of one that is to be made, or of one that is there.
import { Stack } from 'expo-router'
import { useMemo, useState } from 'react'
import { View } from 'react-native'
import { Missing } from '@/features/connection/Missing'
import { OnceTold } from '@/features/connection/OnceTold'
import { useConnection } from '@/features/connection/useConnection'
import { useRefreshRooms, useTarnbotRooms } from '@/features/roster/roster'
import { TarnbotAvatar } from '@/features/roster/TarnbotAvatar'
import { TarnbotGroupAvatar } from '@/features/roster/TarnbotGroupAvatar'
import { useKeptForm } from '@/features/sessions/keptForms'
import { useSaveNewest } from '@/features/sessions/saveNewest'
import { PageFoot } from '@/features/shell/frame/PageFoot'
import { openConversationFromPage } from '@/features/shell/navigate'
import { useWayBack } from '@/features/shell/useWayBack'
import { useT } from '@/i18n'
import type { RoomMember } from '@/tarn/adapter/records'
import { id, list, optional, record, text } from '@/tarn/shapes/shapes'
import { structuralEqual } from '@/tarn/structuralEqual'
import { mayDiscard, useWritten } from '@/ui/forms/mayDiscard'
import { PrimaryButton } from '@/ui/forms/PrimaryButton'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { fromHere, type GoOn } from '@/ui/navigation/fromHere'
import { HeaderBlur } from '@/ui/navigation/headerPieces'
import { LeaveButton } from '@/ui/navigation/LeaveButton'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { useAddressParams } from '@/ui/navigation/useAddressParams'
import { SettingsCard, SettingsHeading, SettingsNote } from '@/ui/settings/SettingsKit'
import { SettingsPage, SettingsRow } from '@/ui/settings/SettingsPage'
import { AppText } from '@/ui/text/AppText'
import { AppTextInput } from '@/ui/text/AppTextInput'
import { disc, space, typography, useColors } from '@/ui/theme/theme'
import { alertFailure } from '../texts'

const MOST_MEMBERS = 12
const LONGEST_NAME = 100
const PREVIEW = 88

const roomShape = record({ name: optional(text), memberIds: optional(list(id)) })
const NEW_ROOM: { name: string; memberIds: readonly string[] } = { name: '', memberIds: [] }

const isRoomFor = ({ length }: readonly unknown[]) => length >= 1 && length <= MOST_MEMBERS

export function NewRoomScreen() {
  const t = useT()
  const colors = useColors()
  const { roomId } = useAddressParams<{ roomId?: string }>()
  const isEdit = Boolean(roomId)
  const refreshRooms = useRefreshRooms()
  const { command, catalog, refresh } = useConnection()
  const room = useTarnbotRooms().rooms.find(({ id }) => id === roomId)
  const { form, change, takeSent } = useKeptForm('new group chat', roomShape, NEW_ROOM)
  const { name } = form
  const [changed, setChanged] = useState<readonly string[]>([])
  const selected = isEdit ? changed : form.memberIds
  // Who is in it as it is shown: the computer refuses a change to another room than the user saw.
  const [expected, setExpected] = useState<readonly string[] | null>(null)
  /** A new one that is there, while the computer doesn't have all that stands here: it has its name for good. */
  const [made, setMade] = useState<{ roomId: string; memberIds: readonly string[] } | null>(null)
  const [busy, setBusy] = useState(false)
  const ids = room?.members.map(({ id }) => id)
  if (ids && !busy && !structuralEqual(ids, expected)) {
    const isNew = (id: string) => !expected?.includes(id)
    setExpected(ids)
    // What the user has picked stays picked.
    const picked = changed.filter(id => isNew(id) && !ids.includes(id))
    setChanged([...ids.filter(id => isNew(id) || changed.includes(id)), ...picked])
  }

  const candidates = useMemo(() => {
    const known = catalog.tarnbots.map(
      ({ id, name, mascot, color }): RoomMember => ({ id, name, icon: mascot, color }),
    )
    const ids = new Set(known.map(({ id }) => id))
    return [...known, ...(room?.members ?? []).filter(({ id }) => !ids.has(id))]
  }, [catalog.tarnbots, room])
  /** Why somebody can't answer there. */
  const restingWord = (id: string) => {
    const known = catalog.tarnbots.find(each => each.id === id)
    if (!known) return catalog.tarnbotsUnread === undefined ? t('Archived or deleted') : undefined
    return known.paused ? t('Paused') : undefined
  }
  // Whoever was picked earlier and is gone is neither shown nor sent.
  const members = selected.flatMap(id => candidates.find(each => each.id === id) ?? [])
  const memberIds = members.map(({ id }) => id)
  const canSave = isRoomFor(members) && !busy && (!isEdit || Boolean(room))

  const saveForm = useSaveNewest(() => ({ form, memberIds }))
  const save = async () => {
    if (!canSave) return
    const goOn = fromHere()
    let known = roomId ? { roomId, memberIds: expected ?? [] } : made
    setBusy(true)
    try {
      const saved = await saveForm(async ({ form: { name }, memberIds }) => {
        if (!isRoomFor(memberIds)) return false
        if (known) {
          const { roomId, memberIds: expectedMemberIds } = known
          await command('tarnbot.room.update', {
            roomId,
            memberIds,
            expectedMemberIds: [...expectedMemberIds],
          })
          known = { ...known, memberIds }
        } else
          known = {
            ...(await command('tarnbot.room.create', { name, memberIds, responder: 'lead' })),
            memberIds,
          }
        if (isEdit) setExpected(memberIds)
        else setMade(known)
        return true
      })
      if (saved && known) await showSaved(saved.form, known.roomId, goOn)
    } catch (failure) {
      alertFailure(failure)
      // Somebody who was picked may be gone.
      void refresh()
      await refreshRooms()
    }
    setBusy(false)
  }
  const showSaved = async (sent: typeof form, roomId: string, goOn: GoOn) => {
    if (!isEdit) {
      takeSent(sent)
      setMade(null)
    }
    await refreshRooms()
    if (isEdit) return goOn(leaveScreen)
    haptics.success()
    goOn(() => openConversationFromPage({ pathname: '/tarnbot-room/[roomId]', params: { roomId } }))
  }
  // What is written of a new one is kept.
  const isChanged = isEdit && expected !== null && [...changed].sort().join() !== [...expected].sort().join()
  const leave = async () => {
    if (await mayDiscard(isChanged)) leaveScreen()
  }
  useWritten(isChanged)
  useWayBack(isChanged, () => void leave())
  const toggle = (id: string) => {
    haptics.selection()
    const next = memberIds.includes(id) ? memberIds.filter(each => each !== id) : [...memberIds, id]
    if (isEdit) setChanged(next)
    else change({ memberIds: next })
  }
  return (
    <View style={{ flex: 1 }}>
      <Stack.Screen
        options={{
          title: isEdit ? t('Members') : t('New group chat'),
          headerTitleAlign: 'center',
          headerLeft: () => <LeaveButton onPress={() => void leave()} />,
        }}
      />
      <SettingsPage>
        <View style={{ alignItems: 'center', gap: space.lg }}>
          {members.length > 0 ? (
            <TarnbotGroupAvatar members={members} size={PREVIEW} cutout={colors.sheet} />
          ) : (
            <View style={{ ...disc(PREVIEW), backgroundColor: colors.fillSecondary }}>
              <Icon name="people" size={32} color={colors.inkHint} />
            </View>
          )}
          {isEdit ? (
            <AppText variant="title" tone="ink" role="heading" numberOfLines={1}>
              {room?.name ?? ''}
            </AppText>
          ) : (
            <AppTextInput
              value={name}
              onChangeText={name => change({ name })}
              editable={!busy && !made}
              maxLength={LONGEST_NAME}
              placeholder={t('Name this group chat')}
              accessibilityLabel={t('Name this group chat')}
              returnKeyType="done"
              style={{ ...typography.title, alignSelf: 'stretch', textAlign: 'center', outlineWidth: 0 }}
            />
          )}
        </View>
        <SettingsHeading>{t('Tarnbots')}</SettingsHeading>
        {candidates.length > 0 ? (
          <SettingsCard>
            {candidates.map(({ id, name: label, icon, color }) => (
              <SettingsRow
                key={id}
                icon={
                  <TarnbotAvatar icon={icon} color={color} size={26} cutout={colors.panel} dotStatus="none" />
                }
                label={label}
                value={restingWord(id)}
                showChevron={false}
                chosen={selected.includes(id)}
                onPress={() => toggle(id)}
              />
            ))}
          </SettingsCard>
        ) : catalog.tarnbotsUnread !== undefined ? (
          <Missing reason={catalog.tarnbotsUnread} onRetry={refresh} />
        ) : (
          <OnceTold>
            <SettingsNote>{t('Create a Tarnbot first.')}</SettingsNote>
          </OnceTold>
        )}
        {members.length > MOST_MEMBERS && (
          <SettingsNote tone="error">{t('A group chat holds up to 12 Tarnbots.')}</SettingsNote>
        )}
      </SettingsPage>
      <HeaderBlur color={colors.sheet} />
      <PageFoot>
        <PrimaryButton
          label={isEdit ? t('Save') : members.length > 0 ? t('Create') : t('Choose Tarnbots')}
          busy={busy}
          disabled={!canSave}
          onPress={() => void save()}
        />
      </PageFoot>
    </View>
  )
}
