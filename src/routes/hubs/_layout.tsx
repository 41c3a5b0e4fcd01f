export { HubsLayout as default } from '@/features/hubs/list/HubsLayout'
export { unstable_settings } from '@/features/shell/stack/nestedRouteSettings'
