export { PermissionSettingsScreen as default } from '@/features/settings/PermissionSettingsScreen'
