// Devices that are signed in to the computer, and pairing links that haven't been used yet. The user can remove both.
import { ActivityIndicator, Pressable } from 'react-native'
import { MissingContentNotice } from '@/features/connection/MissingContentNotice'
import { useConnection } from '@/features/connection/useConnection'
import { usePolledQuery } from '@/features/connection/usePolledQuery'
import { createMessageFormatter, t, useLanguage } from '@/i18n'
import { createDateFormatter } from '@/i18n/formats'
import type { PairingLinkSummary } from '@/tarn/methods/accountMethods'
import { isUnavailable } from '@/tarn/unavailableResponseParts'
import { type DeviceRow, deviceRows } from '@/tarn/usage/authorizedDevices'
import { ask, type ConfirmationQuestion } from '@/ui/dialogs/dialogQueue'
import { Icon, type IconName } from '@/ui/icons/Icon'
import { SettingsButton, SettingsCard, SettingsHeading, SettingsNote } from '@/ui/settings/SettingsKit'
import { SettingsPage } from '@/ui/settings/SettingsPage'
import { AppText } from '@/ui/text/AppText'
import { sizes, space, useColors } from '@/ui/theme/theme'
import { useOneAtATime } from '@/ui/useOneAtATime'
import { usePullToRefresh } from '@/ui/usePullToRefresh'
import { SettingsDetailRow } from './SettingsDetailRow'

/**
 * Lists the devices paired with the computer and the pairing links that are still open, both from
 * the polled `account.devices` query. Every removal goes through `revoke`, which asks first, then
 * sends its command and loads the list again. One `busy` flag from `useOneAtATime` disables all
 * the remove buttons meanwhile. `PairedDevice` and `PairingLink` only draw a row and report a
 * press; the requests stay in `DevicesScreen`.
 */
const DEVICE_ICONS: Readonly<Record<DeviceRow['kind'], IconName>> = {
  computer: 'computer',
  phone: 'chat',
  other: 'robot',
}

/**
 * Texts in both languages that are kept here and not in the shared tables. They are read with
 * `linkTexts(language, key)`, and the names in braces, such as `{name}`, are filled from the third
 * argument.
 */
const linkTexts = createMessageFormatter({
  heading: { en: 'Pairing links', zh: '待配对链接' },
  expires: { en: 'Expires {time}', zh: '有效期至 {time}' },
  revoke: { en: 'Revoke', zh: '撤销' },
  revokeIt: { en: 'Revoke {name}', zh: '撤销 {name}' },
  title: { en: 'Revoke pairing link "{name}"?', zh: '撤销配对链接「{name}」？' },
  message: {
    en: 'This pairing code or link will stop working immediately.',
    zh: '撤销后该配对码或链接将立即失效。',
  },
  failure: { en: 'Could not revoke the pairing link', zh: '无法撤销配对链接' },
})

/**
 * Shared by both formatters below, so that they differ only in the year. `as const` keeps the
 * literal types, such as 'short', that the date options require; without it they would widen to
 * `string`.
 */
const DAY_AND_TIME = { month: 'short', day: 'numeric', hour: '2-digit', minute: '2-digit' } as const
const formatDayAndTime = createDateFormatter(DAY_AND_TIME)
const formatDayTimeAndYear = createDateFormatter({ ...DAY_AND_TIME, year: 'numeric' })

export function DevicesScreen() {
  const language = useLanguage()
  const { command } = useConnection()
  // `data` and `error` can both be set, when a list was loaded earlier and a later load failed.
  // The page then keeps the list and adds the error as a note. Only without data does the error
  // take the place of the list.
  const { data, error, loading, refresh } = usePolledQuery('account.devices', {})
  const pull = usePullToRefresh(refresh)
  // Shared by devices and links: while one removal runs, the buttons of all rows are disabled, not
  // just the one that was pressed.
  const { busy, run } = useOneAtATime()
  const { muted } = useColors()
  const devices = deviceRows(data?.devices ?? [])
  // Undefined until the first answer, and later either a list or a marker that this part couldn't
  // be read. The marker has no `length`, so `isUnavailable` has to be checked before it. An empty
  // list hides the whole section, heading included, while the marker shows a notice with a retry.
  const links = data?.pairingLinks
  // The button for removing all others appears only from two other devices on. With just one, the
  // Remove button in its row already does the same.
  const otherDevices = devices.filter(({ current }) => !current)

  /**
   * Removes a device or link after the user has confirmed it. The buttons stay disabled until the list has been loaded
   * again.
   */
  const revoke = async (
    question: Omit<ConfirmationQuestion, 'destructive'>,
    failure: string,
    sendRequest: () => Promise<unknown>,
  ) => {
    // Ask before `run` disables the buttons. A disabled button couldn't get the focus back when the dialog closes.
    if (!(await ask({ ...question, destructive: true }))) return
    // `failure` is the message that `run` gets for this action, so each caller passes its own
    // wording.
    await run(failure, async () => {
      // The order matters: the list is loaded only after the request has succeeded. If the request
      // throws, the refresh is skipped, and the failure goes to `run`.
      await sendRequest()
      await refresh()
    })
  }
  // Gets the whole row but sends only the `id`. The name is just for the question, so two devices
  // with the same name can't be mixed up by the request.
  const removeDevice = ({ id, name }: DeviceRow) =>
    revoke(
      {
        title: t('Remove {name}?', { name }),
        message: t('It is signed out at once and has to pair again to use Tarn.'),
        confirm: t('Remove'),
      },
      t('Could not remove the device'),
      () => command('account.revokeDevice', { id }),
    )
  // Sends one command without ids, so the computer decides which devices are the others. It isn't
  // limited to the rows that this page happened to have loaded.
  const removeOthers = () =>
    revoke(
      {
        title: t('Remove all other devices?'),
        message: t('Only this phone stays paired with the computer.'),
        confirm: t('Remove'),
      },
      t('Could not remove the devices'),
      () => command('account.revokeOtherDevices', {}),
    )
  // Names the link the same way as its row does, by label or else by subject, so that the question
  // matches what was pressed.
  const revokeLink = ({ id, label, subject }: PairingLinkSummary) =>
    revoke(
      {
        title: linkTexts(language, 'title', { name: label ?? subject }),
        message: linkTexts(language, 'message'),
        confirm: linkTexts(language, 'revoke'),
      },
      linkTexts(language, 'failure'),
      () => command('account.revokePairingLink', { id }),
    )

  return (
    <SettingsPage {...pull}>
      {!data && error && <MissingContentNotice reason={error} onRetry={refresh} />}
      {!data && !error && loading && (
        <ActivityIndicator color={muted} style={{ paddingVertical: space.xxxl }} />
      )}
      {devices.length > 0 && (
        <SettingsCard>
          {devices.map(device => (
            <PairedDevice
              key={device.id}
              device={device}
              busy={busy}
              onRemove={() => void removeDevice(device)}
            />
          ))}
        </SettingsCard>
      )}
      {data && devices.length === 0 && (
        <SettingsNote>{t('No device is paired with this computer.')}</SettingsNote>
      )}
      {data && error && <SettingsNote tone="error">{error}</SettingsNote>}
      {otherDevices.length > 1 && (
        <SettingsButton
          tone="destructive"
          label={t('Remove all other devices')}
          disabled={busy}
          onPress={() => void removeOthers()}
        />
      )}
      {links && (isUnavailable(links) || links.length > 0) && (
        <>
          <SettingsHeading>{linkTexts(language, 'heading')}</SettingsHeading>
          {isUnavailable(links) ? (
            <MissingContentNotice reason={links.unreadBecause} onRetry={refresh} />
          ) : (
            <SettingsCard>
              {links.map(link => (
                <PairingLink key={link.id} link={link} busy={busy} onRevoke={() => void revokeLink(link)} />
              ))}
            </SettingsCard>
          )}
        </>
      )}
    </SettingsPage>
  )
}

/**
 * The current device has no Remove button and shows its detail in the accent colour. The icon is
 * muted only for a device that is neither current nor connected.
 */
function PairedDevice({
  device,
  busy,
  onRemove,
}: {
  device: DeviceRow
  busy: boolean
  onRemove: () => void
}) {
  const { ink, muted } = useColors()
  const { name, kind, detail, current, connected } = device
  return (
    <SettingsDetailRow
      icon={<Icon name={DEVICE_ICONS[kind]} size={sizes.icon} color={current || connected ? ink : muted} />}
      title={name}
      detail={detail}
      detailTone={current ? 'accent' : undefined}
    >
      {!current && (
        <RowActionButton
          label={t('Remove')}
          accessibilityLabel={t('Remove {name}', { name })}
          disabled={busy}
          onPress={onRemove}
        />
      )}
    </SettingsDetailRow>
  )
}

interface PairingLinkProps {
  link: PairingLinkSummary
  busy: boolean
  onRevoke: () => void
}

/**
 * A link has one action, revoking it, and shows until when it can be used. The expiry is formatted
 * here, in the phone's time zone.
 */
function PairingLink({ link: { label, subject, expiresAt }, busy, onRevoke }: PairingLinkProps) {
  const language = useLanguage()
  const { ink } = useColors()
  // `??` replaces only a null or undefined label. An empty label would be kept and shown as an
  // empty title.
  const name = label ?? subject
  // `Date.parse` returns NaN for text that it can't read and doesn't throw. The check for NaN
  // below relies on that.
  const expiry = Date.parse(expiresAt)
  // Compares calendar years, not the time left. On 30 December, a link that expires on 2 January
  // is shown with its year, although it is only three days away.
  const isThisYear = new Date(expiry).getFullYear() === new Date().getFullYear()
  // An unreadable date is shown just as it came, so the formatters never get NaN.
  const time = Number.isNaN(expiry)
    ? expiresAt
    : (isThisYear ? formatDayAndTime : formatDayTimeAndYear)(expiry)
  return (
    <SettingsDetailRow
      icon={<Icon name="connectors" size={sizes.icon} color={ink} />}
      title={name}
      detail={linkTexts(language, 'expires', { time })}
    >
      <RowActionButton
        label={linkTexts(language, 'revoke')}
        accessibilityLabel={linkTexts(language, 'revokeIt', { name })}
        disabled={busy}
        onPress={onRevoke}
      />
    </SettingsDetailRow>
  )
}

interface RowActionButtonProps {
  /**
   * The visible text is short, such as "Remove", and is the same in many rows.
   */
  label: string
  /** Accessibility label, which also names the device or link. */
  accessibilityLabel: string
  disabled: boolean
  onPress: () => void
}

/**
 * At least `sizes.touch` high, although the text is smaller, so that it is easy to hit. It is
 * dimmed to half while pressed and also while disabled.
 */
function RowActionButton({ label, accessibilityLabel, disabled, onPress }: RowActionButtonProps) {
  return (
    <Pressable
      role="button"
      aria-label={accessibilityLabel}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => ({
        minHeight: sizes.touch,
        justifyContent: 'center',
        paddingLeft: space.md,
        opacity: pressed || disabled ? 0.5 : 1,
      })}
    >
      <AppText variant="secondary" tone="deletions">
        {label}
      </AppText>
    </Pressable>
  )
}
