export { unstable_settings } from '@/features/shell/stack/nestedRouteSettings'
export { TarnbotProfileLayout as default } from '@/features/tarnbots/profile/TarnbotProfileLayout'
