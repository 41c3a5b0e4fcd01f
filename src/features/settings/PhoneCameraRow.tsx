// Whether the app may use the phone's camera, which only the phone's own settings can change.
import { useEffect, useState } from 'react'
import { type TextKey, useT } from '@/i18n'
import { type CameraPermission, readCameraPermission } from '@/platform/cameraPermission'
import { useAppActive } from '@/ui/activity/appActive'
import { openPhonePermissions } from '@/ui/settings/openPhonePermissions'
import { SettingsRow, type SettingsRowProps } from '@/ui/settings/SettingsPage'

const PERMISSION_LABELS: Readonly<Record<CameraPermission, TextKey>> = {
  granted: 'Allowed',
  denied: 'Not allowed',
  undetermined: 'Not requested',
}

export function PhoneCameraRow({ icon = 'camera' }: Pick<SettingsRowProps, 'icon'>) {
  const t = useT()
  return (
    <SettingsRow
      icon={icon}
      label={t('Camera')}
      value={t(useCameraPermissionLabel())}
      onPress={openPhonePermissions}
    />
  )
}

/** Asked again whenever the app comes back: it may have been changed meanwhile. */
function useCameraPermissionLabel(): TextKey {
  const active = useAppActive()
  const [label, setLabel] = useState<TextKey>('Checking…')
  useEffect(() => {
    if (!active) return
    let isWanted = true
    const update = (next: TextKey) => isWanted && setLabel(next)
    readCameraPermission().then(
      permission => update(PERMISSION_LABELS[permission]),
      () => update('Unknown'),
    )
    return () => {
      isWanted = false
    }
  }, [active])
  return label
}
