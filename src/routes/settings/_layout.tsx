export { SettingsLayout as default } from '@/features/settings/SettingsLayout'
export { unstable_settings } from '@/features/shell/stack/nestedRouteSettings'
