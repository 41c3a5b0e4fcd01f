export { AppsLayout as default } from '@/features/apps/AppsLayout'
export { unstable_settings } from '@/features/shell/stack/nestedRouteSettings'
