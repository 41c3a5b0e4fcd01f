// Row on the first page of the settings, with the setting's current value.

import { useState } from 'react'
import { useRemote } from '@/features/connection/useRemote'
import { NavBarSheet } from '@/features/navigation/tabs/NavBarSheet'
import { useTabs } from '@/features/navigation/tabs/pinnedTabs'
import { useAppUpdate } from '@/features/update/useAppUpdate'
import { useT } from '@/i18n'
import { usageCards, usageSummary } from '@/tarn/usage/accountUsageRows'
import { serviceRows } from '@/tarn/usage/providerServices'
import { haptics, useHapticsEnabled } from '@/ui/haptics'
import { SettingsRow } from '@/ui/settings/SettingsPage'
import { SettingsSwitchRow } from '@/ui/settings/SettingsSwitchRow'
import { MountOnFirstOpen } from '@/ui/sheets/MountOnFirstOpen'
import { readableTextColor } from '@/ui/text/readableTextColor'
import { useReduceMotionPreference } from '@/ui/theme/reduceMotion'
import { useColors } from '@/ui/theme/theme'
import { useComputerTime } from '@/ui/time/useComputerTime'
import { PhoneCameraRow } from './PhoneCameraRow'
import { ReportProblemSheet } from './report/ReportProblemSheet'
import type { SettingsRowDefinition } from './settingRows'
import { useAppearancePreferenceLabel, useNotificationSettingsSummary } from './settingSummaries'
import { useSettingsPageOpener } from './useSettingsPageOpener'

/**
 * Picks a component for a settings row by its id and passes the row's definition on. Each id with
 * a live value or a behavior of its own has its own component, so that a row runs just the hooks
 * that its value needs. Most of these work out a short text and hand it to PageRow, which opens
 * the setting's page; others open a sheet, check for updates or act as a switch. An id without a
 * case becomes a plain PageRow without a value.
 */
export function SettingsHomeRow({ row }: { row: SettingsRowDefinition }) {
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
 * Base of the rows that lead to a page. If the definition has no page, onPress is undefined as
 * well, instead of a function that would open nothing.
 */
function PageRow({ row: { icon, label, page }, value }: { row: SettingsRowDefinition; value?: string }) {
  const t = useT()
  const openPage = useSettingsPageOpener()
  return <SettingsRow icon={icon} label={t(label)} value={value} onPress={page && (() => openPage(page))} />
}

function ServicesRow({ row }: { row: SettingsRowDefinition }) {
  const t = useT()
  const { data } = useRemote('account.providers')
  // Stays null until the providers are loaded. The value is therefore compared with null below and
  // not tested for truth: with no agent ready, the row shows a count of 0 instead of nothing.
  const ready = data && serviceRows(data.providers).filter(({ state }) => state === 'ready').length
  return <PageRow row={row} value={ready === null ? undefined : t('{n} ready', { n: ready })} />
}

function UsageRow({ row }: { row: SettingsRowDefinition }) {
  const snapshots = useRemote('account.usage').data?.snapshots ?? []
  // The summary depends on the computer's time as well as on the snapshots. A missing summary
  // becomes undefined, the form in which PageRow takes an absent value.
  return <PageRow row={row} value={usageSummary(usageCards(snapshots, useComputerTime())) ?? undefined} />
}

function DevicesRow({ row }: { row: SettingsRowDefinition }) {
  const devices = useRemote('account.devices').data?.devices
  // No value until the devices are loaded. An empty list is truthy, so it shows "0".
  return <PageRow row={row} value={devices && String(devices.length)} />
}

/**
 * Opens a sheet on top of the settings instead of a page. The sheet is passed as a function, so
 * that its element is not created before MountOnFirstOpen calls it.
 */
function ReportRow({ row: { icon, label } }: { row: SettingsRowDefinition }) {
  const t = useT()
  const [open, setOpen] = useState(false)
  return (
    <>
      <SettingsRow icon={icon} label={t(label)} onPress={() => setOpen(true)} />
      <MountOnFirstOpen open={open}>
        {() => <ReportProblemSheet open={open} onClose={() => setOpen(false)} />}
      </MountOnFirstOpen>
    </>
  )
}

/**
 * Counts the pinned tabs from useTabs, so the number follows changes made in the sheet that this
 * row opens. The open state lives here, and the sheet gives it back through onClose.
 */
function NavigationBarRow({ row: { icon, label } }: { row: SettingsRowDefinition }) {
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
      <MountOnFirstOpen open={open}>
        {() => <NavBarSheet open={open} onClose={() => setOpen(false)} />}
      </MountOnFirstOpen>
    </>
  )
}

/**
 * Shows the version of the available update, or the current version if there is none. The accent
 * color tells the two apart, because the text has the same form in both cases. Pressing the row
 * starts a check in either case, marked as manual.
 */
function UpdatesRow({ row: { icon, label } }: { row: SettingsRowDefinition }) {
  const t = useT()
  const accent = readableTextColor(useColors(), 'accent')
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

function AppearanceRow({ row }: { row: SettingsRowDefinition }) {
  return <PageRow row={row} value={useAppearancePreferenceLabel()} />
}

/**
 * The translated "On" is handed to the summary hook, and the row uses just the text of its result.
 */
function NotificationsRow({ row }: { row: SettingsRowDefinition }) {
  const t = useT()
  return <PageRow row={row} value={useNotificationSettingsSummary(t('On')).text} />
}

function HapticsRow({ row }: { row: SettingsRowDefinition }) {
  const t = useT()
  const [on, setOn] = useHapticsEnabled()
  const change = (next: boolean) => {
    setOn(next)
    // Turning haptics on answers with a sample at once. Turning them off stays silent, unlike the
    // other switches, which would vibrate both ways.
    if (next) haptics.selection()
  }
  return <SettingsSwitchRow icon={row.icon} label={t(row.label)} value={on} onChange={change} />
}

/**
 * The preference has more than two states, but the switch shows on for 'on' alone. With 'system'
 * it shows off, even if the phone itself reduces motion.
 */
function ReduceMotionRow({ row }: { row: SettingsRowDefinition }) {
  const t = useT()
  const [preference, setPreference] = useReduceMotionPreference()
  const change = (next: boolean) => {
    haptics.selection()
    // "Off" means that the phone's own setting applies.
    setPreference(next ? 'on' : 'system')
  }
  return (
    <SettingsSwitchRow icon={row.icon} label={t(row.label)} value={preference === 'on'} onChange={change} />
  )
}
