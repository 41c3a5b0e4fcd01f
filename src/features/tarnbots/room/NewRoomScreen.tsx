// Form to create a group chat, or to change the members of an existing one.
import { Stack } from 'expo-router'
import { useMemo, useState } from 'react'
import { View } from 'react-native'
import { MissingContentNotice } from '@/features/connection/MissingContentNotice'
import { useConnection } from '@/features/connection/useConnection'
import { WhenListsSynced } from '@/features/connection/WhenListsSynced'
import { useRefreshTarnbotRooms, useTarnbotRooms } from '@/features/roster/roster'
import { TarnbotAvatar } from '@/features/roster/TarnbotAvatar'
import { TarnbotGroupAvatar } from '@/features/roster/TarnbotGroupAvatar'
import { useFormDraft } from '@/features/sessions/formDrafts'
import { useSaveUntilUnchanged } from '@/features/sessions/saveUntilUnchanged'
import { openConversationFromPage } from '@/features/shell/chatNavigation'
import { PageFooter } from '@/features/shell/frame/PageFooter'
import { useInterceptBack } from '@/features/shell/useInterceptBack'
import { useT } from '@/i18n'
import type { RoomMember } from '@/tarn/adapter/workspaceCatalog'
import { id, list, optional, record, text } from '@/tarn/shapes/shapes'
import { structuralEqual } from '@/tarn/structuralEqual'
import { confirmDiscard, useUnsavedInput } from '@/ui/forms/confirmDiscard'
import { PrimaryButton } from '@/ui/forms/PrimaryButton'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { BackOrCloseButton } from '@/ui/navigation/BackOrCloseButton'
import { HeaderBlur } from '@/ui/navigation/headerComponents'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { guardNavigation, type NavigateIfStillOnPage } from '@/ui/navigation/navigateIfStillOnPage'
import { useRouteParams } from '@/ui/navigation/useRouteParams'
import { SettingsCard, SettingsHeading, SettingsNote } from '@/ui/settings/SettingsKit'
import { SettingsPage, SettingsRow } from '@/ui/settings/SettingsPage'
import { AppText } from '@/ui/text/AppText'
import { AppTextInput } from '@/ui/text/AppTextInput'
import { centeredCircleStyle, space, typography, useColors } from '@/ui/theme/theme'
import { alertFailure } from '../tarnbotTexts'

/**
 * The error note at the end of the page spells out the number 12 in its text, so both have to
 * change together.
 */
const MAX_MEMBERS = 12
const MAX_NAME_CHARS = 100
const AVATAR_SIZE = 88

const roomFormShape = record({ name: optional(text), memberIds: optional(list(id)) })
const EMPTY_FORM: { name: string; memberIds: readonly string[] } = { name: '', memberIds: [] }

/**
 * Takes just the length, so it works for members and for ids alike. An empty list and a list of 13
 * both fail.
 */
const isValidMemberCount = ({ length }: readonly unknown[]) => length >= 1 && length <= MAX_MEMBERS

/**
 * The route's roomId decides between two modes that share the list and the save button. A new room
 * keeps its name and members in a form draft, while an existing room keeps its edited members in
 * component state and merges them with what the computer reports.
 */
export function NewRoomScreen() {
  const t = useT()
  const colors = useColors()
  const { roomId } = useRouteParams<{ roomId?: string }>()
  const isEdit = Boolean(roomId)
  const refreshRooms = useRefreshTarnbotRooms()
  const { command, catalog, refresh } = useConnection()
  // Undefined for a new room, and also while the list of rooms doesn't contain this one; saving an
  // edit is blocked then.
  const room = useTarnbotRooms().rooms.find(({ id }) => id === roomId)
  const { form, change, removeSent } = useFormDraft('new group chat', roomFormShape, EMPTY_FORM)
  const { name } = form
  const [editedMemberIds, setEditedMemberIds] = useState<readonly string[]>([])
  const selectedIds = isEdit ? editedMemberIds : form.memberIds
  // The room's members as the user sees them. They are sent with each change, so that the computer can refuse it if the
  // members have changed meanwhile.
  const [shownMemberIds, setShownMemberIds] = useState<readonly string[] | null>(null)
  /**
   * Set if the new room was created, but the latest changes in this form aren't saved yet. The room's name can no
   * longer be changed then.
   */
  const [createdRoom, setCreatedRoom] = useState<{ roomId: string; memberIds: readonly string[] } | null>(
    null,
  )
  const [busy, setBusy] = useState(false)
  const currentMemberIds = room?.members.map(({ id }) => id)
  // Runs during render whenever the room's members differ from those last shown, and ends because
  // shownMemberIds then equals them. It waits while a save is running, since the list may still
  // hold the old members then. On the first run shownMemberIds is null, so every member counts as
  // new and the selection becomes the room's members.
  if (currentMemberIds && !busy && !structuralEqual(currentMemberIds, shownMemberIds)) {
    const isNew = (id: string) => !shownMemberIds?.includes(id)
    setShownMemberIds(currentMemberIds)
    // Keep the members that the user has added here.
    const picked = editedMemberIds.filter(id => isNew(id) && !currentMemberIds.includes(id))
    // With a and b shown, the user drops b and adds c; the computer then reports a, b and d. The
    // result is a, d, c: b stays dropped, d is taken over and c comes last. A shown member that
    // the computer no longer reports goes away too.
    setEditedMemberIds([
      ...currentMemberIds.filter(id => isNew(id) || editedMemberIds.includes(id)),
      ...picked,
    ])
  }

  const candidates = useMemo(() => {
    const listedMembers = catalog.tarnbots.map(
      ({ id, name, mascot, color }): RoomMember => ({ id, name, icon: mascot, color }),
    )
    // Room members that the catalog doesn't list are appended, so they can still be seen and
    // deselected.
    const ids = new Set(listedMembers.map(({ id }) => id))
    return [...listedMembers, ...(room?.members ?? []).filter(({ id }) => !ids.has(id))]
  }, [catalog.tarnbots, room])
  /** Returns why a Tarnbot can't answer in the room, or undefined if it can. */
  const unavailableReason = (id: string) => {
    const tarnbot = catalog.tarnbots.find(each => each.id === id)
    // A Tarnbot missing from the catalog counts as gone only if the list could be read. Otherwise
    // its absence proves nothing and no reason is shown.
    if (!tarnbot) return catalog.tarnbotsUnread === undefined ? t('Archived or deleted') : undefined
    return tarnbot.paused ? t('Paused') : undefined
  }
  // Skip selected Tarnbots that no longer exist.
  const members = selectedIds.flatMap(id => candidates.find(each => each.id === id) ?? [])
  // These ids are sent, not selectedIds: with a, x and b selected and no candidate for x, only a
  // and b go out.
  const memberIds = members.map(({ id }) => id)
  const canSave = isValidMemberCount(members) && !busy && (!isEdit || Boolean(room))

  const saveForm = useSaveUntilUnchanged(() => ({ form, memberIds }))
  const save = async () => {
    if (!canSave) return
    const ifStillHere = guardNavigation()
    // For a new room, createdRoom is set if an earlier attempt got as far as creating it. The next
    // attempt then updates that room instead of creating a second one.
    let savedRoom = roomId ? { roomId, memberIds: shownMemberIds ?? [] } : createdRoom
    setBusy(true)
    try {
      const saved = await saveForm(async ({ form: { name }, memberIds }) => {
        // Checked again, because canSave was computed for the members at render time and this
        // callback works with the ones it is handed.
        if (!isValidMemberCount(memberIds)) return false
        if (savedRoom) {
          const { roomId, memberIds: expectedMemberIds } = savedRoom
          await command('tarnbot.room.update', {
            roomId,
            memberIds,
            expectedMemberIds: [...expectedMemberIds],
          })
          // The members just sent are what the next update has to expect. After creating with a
          // and b, adding c sends a, b, c and expects a, b. A local variable carries this, because
          // state set here is not visible inside the running save.
          savedRoom = { ...savedRoom, memberIds }
        } else
          savedRoom = {
            ...(await command('tarnbot.room.create', { name, memberIds, responder: 'lead' })),
            memberIds,
          }
        // In an edit this also ends the unsaved state, as long as the selection still matches what
        // was sent.
        if (isEdit) setShownMemberIds(memberIds)
        else setCreatedRoom(savedRoom)
        return true
      })
      if (saved && savedRoom) await leaveAfterSaving(saved.form, savedRoom.roomId, ifStillHere)
    } catch (failure) {
      alertFailure(failure)
      // A selected Tarnbot may have been deleted, so reload the lists.
      void refresh()
      // Once busy is false again, changed members are merged into the selection and become the
      // expected ones, so another try can build on them.
      await refreshRooms()
    }
    // Comes after the awaited refreshRooms calls, so that the merge during render stays off until
    // they are done.
    setBusy(false)
  }
  const leaveAfterSaving = async (
    sentForm: typeof form,
    roomId: string,
    ifStillHere: NavigateIfStillOnPage,
  ) => {
    if (!isEdit) {
      removeSent(sentForm)
      // Makes the name editable again, and a later save from this form creates another room.
      setCreatedRoom(null)
    }
    await refreshRooms()
    if (isEdit) return ifStillHere(leaveScreen)
    haptics.success()
    ifStillHere(() => openConversationFromPage({ pathname: '/tarnbot-room/[roomId]', params: { roomId } }))
  }
  // A new room needs no warning, because its form is stored as a draft.
  const hasUnsavedChanges =
    isEdit &&
    shownMemberIds !== null &&
    [...editedMemberIds].sort().join() !== [...shownMemberIds].sort().join()
  // The header button and the intercepted back action both come through here, so they ask the same
  // question.
  const leave = async () => {
    if (await confirmDiscard(hasUnsavedChanges)) leaveScreen()
  }
  useUnsavedInput(hasUnsavedChanges)
  useInterceptBack(hasUnsavedChanges, () => void leave())
  const toggle = (id: string) => {
    haptics.selection()
    // Starts from memberIds, so a toggle also drops selected ids that have no candidate.
    const next = memberIds.includes(id) ? memberIds.filter(each => each !== id) : [...memberIds, id]
    // In a new group the order is the order of picking: a member that is deselected and picked
    // again moves to the end.
    if (!isEdit) return change({ memberIds: next })
    // The first member leads the group. So members that are selected again return to their earlier position.
    const earlierIds = shownMemberIds ?? []
    // With a, b, c shown, removing a and selecting it again gives b, c, a in `next`, and a, b, c
    // here, so a leads again. Added members follow in the order they were picked.
    setEditedMemberIds([
      ...earlierIds.filter(each => next.includes(each)),
      ...next.filter(each => !earlierIds.includes(each)),
    ])
  }
  return (
    <View style={{ flex: 1 }}>
      <Stack.Screen
        options={{
          title: isEdit ? t('Members') : t('New group chat'),
          headerTitleAlign: 'center',
          headerLeft: () => <BackOrCloseButton onPress={() => void leave()} />,
        }}
      />
      <SettingsPage>
        <View style={{ alignItems: 'center', gap: space.lg }}>
          {members.length > 0 ? (
            <TarnbotGroupAvatar members={members} size={AVATAR_SIZE} cutout={colors.sheet} />
          ) : (
            <View style={{ ...centeredCircleStyle(AVATAR_SIZE), backgroundColor: colors.fillSecondary }}>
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
              editable={!busy && !createdRoom}
              maxLength={MAX_NAME_CHARS}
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
                value={unavailableReason(id)}
                showChevron={false}
                selected={selectedIds.includes(id)}
                onPress={() => toggle(id)}
              />
            ))}
          </SettingsCard>
        ) : catalog.tarnbotsUnread !== undefined ? (
          <MissingContentNotice reason={catalog.tarnbotsUnread} onRetry={refresh} />
        ) : (
          <WhenListsSynced>
            <SettingsNote>{t('Create a Tarnbot first.')}</SettingsNote>
          </WhenListsSynced>
        )}
        {members.length > MAX_MEMBERS && (
          <SettingsNote tone="error">{t('A group chat holds up to 12 Tarnbots.')}</SettingsNote>
        )}
      </SettingsPage>
      <HeaderBlur color={colors.sheet} />
      <PageFooter>
        <PrimaryButton
          label={isEdit ? t('Save') : members.length > 0 ? t('Create') : t('Choose Tarnbots')}
          busy={busy}
          disabled={!canSave}
          onPress={() => void save()}
        />
      </PageFooter>
    </View>
  )
}
