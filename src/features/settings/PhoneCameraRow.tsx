// Shows whether the app may use the camera. Leads to the system settings, where the user can change the permission.
import { useEffect, useState } from 'react'
import { type TextKey, useT } from '@/i18n'
import { type CameraPermission, readCameraPermission } from '@/platform/cameraPermission'
import { useAppActive } from '@/ui/activity/appActive'
import { openPhonePermissions } from '@/ui/settings/phonePermissionSettings'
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

/**
 * Reads the permission again whenever the app returns to the foreground, because it may have changed in the meantime.
 */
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
