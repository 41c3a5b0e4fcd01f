export { AdvancedSettingsScreen as default } from '@/features/settings/AdvancedSettingsScreen'
