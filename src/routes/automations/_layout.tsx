export { AutomationsLayout as default } from '@/features/automations/AutomationsLayout'
export { unstable_settings } from '@/features/shell/stack/nestedRouteSettings'
