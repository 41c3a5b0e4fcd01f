// A row of the settings' home, with the value that it has now.

import { useState } from 'react'
import { useRemote } from '@/features/connection/useRemote'
import { NavBarSheet } from '@/features/navigation/tabs/NavBarSheet'
import { useTabs } from '@/features/navigation/tabs/pinnedTabs'
import { useAppUpdate } from '@/features/update/useAppUpdate'
import { useT } from '@/i18n'
import { serviceRows } from '@/tarn/usage/services'
import { usageCards, usageSummary } from '@/tarn/usage/usageRows'
import { haptics, useHapticsEnabled } from '@/ui/haptics'
import { SettingsRow } from '@/ui/settings/SettingsPage'
import { SettingsSwitchRow } from '@/ui/settings/SettingsSwitchRow'
import { FromFirstOpening } from '@/ui/sheets/FromFirstOpening'
import { textColor } from '@/ui/text/textColor'
import { useReduceMotionPreference } from '@/ui/theme/reduceMotion'
import { useColors } from '@/ui/theme/theme'
import { useMinute } from '@/ui/time/useMinute'
import { PhoneCameraRow } from './PhoneCameraRow'
import { ReportProblemSheet } from './report/ReportProblemSheet'
import type { SettingRow } from './settingRows'
import { useAppearanceWord, useNotificationWords } from './settingWords'
import { useOpenPage } from './useOpenPage'

/**
 * Picks the row component for a setting by its `id`. Rows with a live value or an action of their
 * own have a component each, so their hooks and requests run only where that row is shown. Those
 * that lead to a page fetch a value and hand it to `PageRow`, which also serves every id without a
 * case. Others switch a preference, check for updates, or hold the open state of a sheet.
 */
export function HomeRow({ row }: { row: SettingRow }) {
  switch (row.id) {
    case 'services':
      return <ServicesRow row={row} />
    case 'usage':
      return <UsageRow row={row} />
    case 'appearance':
      return <AppearanceRow row={row} />
    case 'navigationBar':
      return <NavigationBarRow row={row} />
    case 'notifications':
      return <NotificationsRow row={row} />
    case 'devices':
      return <DevicesRow row={row} />
    case 'camera':
      return <PhoneCameraRow />
    case 'report':
      return <ReportRow row={row} />
    case 'updates':
      return <UpdatesRow row={row} />
    case 'haptics':
      return <HapticsRow row={row} />
    case 'reduceMotion':
      return <ReduceMotionRow row={row} />
    default:
      return <PageRow row={row} />
  }
}

/**
 * `label` is a key that is translated here. Without a `page`, `onPress` is undefined and there is
 * nothing to open; without a `value`, the row shows just its label.
 */
function PageRow({ row: { icon, label, page }, value }: { row: SettingRow; value?: string }) {
  const t = useT()
  const openPage = useOpenPage()
  return <SettingsRow icon={icon} label={t(label)} value={value} onPress={page && (() => openPage(page))} />
}

function ServicesRow({ row }: { row: SettingRow }) {
  const t = useT()
  const { data } = useRemote('account.providers')
  // Counts only the services whose state is 'ready': two ready ones out of five read "2 ready".
  // With none ready the value is "0 ready", since the check below is for null and not for a falsy
  // number.
  const ready = data && serviceRows(data.providers).filter(({ state }) => state === 'ready').length
  return <PageRow row={row} value={ready === null ? undefined : t('{n} ready', { n: ready })} />
}

function UsageRow({ row }: { row: SettingRow }) {
  // Until the usage has arrived, the summary is made from an empty list. `useMinute` is passed in
  // as the time the cards are worked out for, so the row can change without new data.
  const snapshots = useRemote('account.usage').data?.snapshots ?? []
  return <PageRow row={row} value={usageSummary(usageCards(snapshots, useMinute())) ?? undefined} />
}

function DevicesRow({ row }: { row: SettingRow }) {
  // An empty list is truthy, so it reads "0", while a missing one gives no value at all. The count
  // includes each device in the answer, this phone too if it is listed.
  const devices = useRemote('account.devices').data?.devices
  return <PageRow row={row} value={devices && String(devices.length)} />
}

/**
 * Opens a sheet in place and not a page. `FromFirstOpening` takes a function, so the sheet's
 * element isn't created before it is called.
 */
function ReportRow({ row: { icon, label } }: { row: SettingRow }) {
  const t = useT()
  const [open, setOpen] = useState(false)
  return (
    <>
      <SettingsRow icon={icon} label={t(label)} onPress={() => setOpen(true)} />
      <FromFirstOpening open={open}>
        {() => <ReportProblemSheet open={open} onClose={() => setOpen(false)} />}
      </FromFirstOpening>
    </>
  )
}

/**
 * The open state lives in the row, next to the sheet it controls. The value counts the pinned tabs
 * from `useTabs`, the hook that supplies them to this row.
 */
function NavigationBarRow({ row: { icon, label } }: { row: SettingRow }) {
  const t = useT()
  const [open, setOpen] = useState(false)
  const { tabs } = useTabs()
  const openSheet = () => {
    haptics.selection()
    setOpen(true)
  }
  return (
    <>
      <SettingsRow
        icon={icon}
        label={t(label)}
        value={t('{n} pinned', { n: tabs.length })}
        onPress={openSheet}
      />
      <FromFirstOpening open={open}>
        {() => <NavBarSheet open={open} onClose={() => setOpen(false)} />}
      </FromFirstOpening>
    </>
  )
}

/**
 * With an update available, the row shows the version of the update in the accent colour, not the
 * one that is running: with 1.4 installed and 1.5 available it reads "v1.5". Pressing it starts a
 * check in either case, marked as manual.
 */
function UpdatesRow({ row: { icon, label } }: { row: SettingRow }) {
  const t = useT()
  const accent = textColor(useColors(), 'accent')
  const { availableManifest, currentVersion, checkForUpdates } = useAppUpdate()
  return (
    <SettingsRow
      icon={icon}
      label={t(label)}
      value={`v${availableManifest?.version ?? currentVersion}`}
      {...(availableManifest && { valueColor: accent })}
      onPress={() => void checkForUpdates({ manual: true })}
    />
  )
}

function AppearanceRow({ row }: { row: SettingRow }) {
  return <PageRow row={row} value={useAppearanceWord()} />
}

/**
 * Passes "On" as the wording for this row and uses only the `words` of the result.
 */
function NotificationsRow({ row }: { row: SettingRow }) {
  const t = useT()
  return <PageRow row={row} value={useNotificationWords(t('On')).words} />
}

function HapticsRow({ row }: { row: SettingRow }) {
  const t = useT()
  const [on, setOn] = useHapticsEnabled()
  const change = (next: boolean) => {
    // The preference is set before the tap is requested, and only switching on asks for one. It
    // lets the user feel what was just enabled.
    setOn(next)
    if (next) haptics.selection()
  }
  return <SettingsSwitchRow icon={row.icon} label={t(row.label)} value={on} onChange={change} />
}

/**
 * The preference has more states than the switch: only 'on' counts as on. With 'system' the switch
 * is off, even if the phone itself asks for reduced motion.
 */
function ReduceMotionRow({ row }: { row: SettingRow }) {
  const t = useT()
  const [preference, setPreference] = useReduceMotionPreference()
  // Unlike the switch for haptics, this one asks for a tap in both directions.
  const change = (next: boolean) => {
    haptics.selection()
    // Switched off here, it follows the phone.
    setPreference(next ? 'on' : 'system')
  }
  return (
    <SettingsSwitchRow icon={row.icon} label={t(row.label)} value={preference === 'on'} onChange={change} />
  )
}
